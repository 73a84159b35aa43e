# A river in the west; hills close the other sides.
FREE
CONSTANT 1        every cell is active, layer by layer
CONSTANT 1
CONSTANT 1
CONSTANT 1
-999              head written for inactive cells: here there are none
CONSTANT 35       starting heads
CONSTANT 35
CONSTANT 35
CONSTANT 35
