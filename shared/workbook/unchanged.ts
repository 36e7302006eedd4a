/** Marks the answer to an agent's call that was refused before anything was done. */
export const UNCHANGED = "quorvel/unchanged";
