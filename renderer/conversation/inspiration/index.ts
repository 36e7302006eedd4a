/** Ready-made requests, with an example of what comes of each. */
export { HomeGallery } from "./home-gallery.tsx";
export { InspirationScreen } from "./inspiration-screen.tsx";
