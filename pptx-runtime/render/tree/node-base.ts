import type { RenderBox } from "./viewport.ts";

/** The fields of every node in the render tree. */
export interface RenderNodeBase {
  /** The node's id, which is "r_" and the element's id. */
  id: string;
  box: RenderBox;
  /** The element's id, unique while the document is open. */
  sourceId: string;
  /** The element's durable id, which stays the same when the file is saved and opened again. */
  durableId?: string;
  /** The older form of the durable id, if it differs. */
  durableAliases?: string[];
  /** Whether the node is a shape of the master or layout. */
  decoration?: true;
  /** The node is one of the slide's leading elements that act as its background. */
  background?: true;
}
