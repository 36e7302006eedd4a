/** Cloud documents, in editions whose cloud has them. */
export { TessaryPage } from "./tessary-page.tsx";
