/** Functions for the XML of slides: the positions of their elements, and the ids that stay the same after a save. */
export {
  CREATION_ID_RE,
  creationIdIn,
  creationIdXml,
  newGuid,
  withCreationId,
} from "./creation-id.ts";
export { type SlideScan, scanSlide } from "./slide-scan.ts";
