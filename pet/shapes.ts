/** The shapes of the pet, which are also used for showing only its face. */

export const BODY =
  "M110 56 C140 56 155 80 155 104 C155 126 139 137 110 137 C81 137 65 126 65 104 C65 80 80 56 110 56 Z";

/** A star around the origin. */
export const STAR =
  "M0 -11 C1.4 -3.6 3.6 -1.4 11 0 C3.6 1.4 1.4 3.6 0 11 C-1.4 3.6 -3.6 1.4 -11 0 C-3.6 -1.4 -1.4 -3.6 0 -11 Z";
