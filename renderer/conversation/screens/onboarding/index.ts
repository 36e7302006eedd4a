/** A first look around, offered until the person has taken or declined it. */
export { TourOffer } from "./tour-offer.tsx";
