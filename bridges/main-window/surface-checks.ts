/** Apart, so that a document which drives no editor doesn't pay for them: this script runs before every page's own. */
export { isControlEvent, isControlRequest, isControlResponseFor } from "../../shared/surfaces/index.ts";
