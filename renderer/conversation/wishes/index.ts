/** The wall on which people tell the maker what they wish for, in editions whose cloud has one. */
export { WishWallPage } from "./wish-wall-page.tsx";
