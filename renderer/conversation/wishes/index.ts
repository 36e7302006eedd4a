/** The wish wall, on which people tell the maker what they would like, in editions whose cloud has one. */
export type { WishPicture } from "./wish-draft.ts";
export { PicturesField } from "./wish-pictures.tsx";
export { WishWallPage } from "./wish-wall-page.tsx";
