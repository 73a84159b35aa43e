# A valley floor: a river flows along the western edge, hills close the other sides.
FREE
CONSTANT 1        every cell of the sand is active
CONSTANT 1        and of the gravel
-999              head written for inactive cells: here there are none
CONSTANT 12       starting head of the sand
CONSTANT 12       and of the gravel
