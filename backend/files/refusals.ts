/** Why a file isn't read, in words for the model, whichever kind of file it is. */
export const LOCKED = "This file is locked with a password. Ask the person for a copy without one";
export const TOO_MUCH = "This file takes too long or too much memory to read. Ask the person for a smaller one";
