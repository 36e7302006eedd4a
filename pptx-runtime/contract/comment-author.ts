/** The name of the author of all comments from the editor. */
export const COMMENT_AUTHOR = "Quorvel";
