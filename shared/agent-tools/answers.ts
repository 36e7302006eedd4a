/** Marks in the `_meta` of an editor's answer to an agent's call. */

/** The call was refused before anything was done. */
export const UNCHANGED = "quorvel/unchanged";
/**
 * The answer lists what the person has changed since the agent last looked. From then on, the agent counts as knowing
 * it.
 */
export const TELLS_CHANGES = "quorvel/tells-changes";
