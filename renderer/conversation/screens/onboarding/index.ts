/** A tour of the program. It is offered until the person has taken or declined it. */
export { TourOffer } from "./tour-offer.tsx";
