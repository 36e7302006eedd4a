/** The name under which the editor files every comment. */
export const COMMENT_AUTHOR = "Quorvel";
