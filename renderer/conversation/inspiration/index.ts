/** Templates for requests, each with an example of its result. */
export { HomeGallery } from "./home-gallery.tsx";
export { InspirationScreen } from "./inspiration-screen.tsx";
