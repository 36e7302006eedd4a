/**
 * What other features lay over the slide, the lowest first. Each is rendered in a container that is as large as the
 * slide in its own pixels and scaled by the zoom, which `--zoom` holds; `frameOnSlide` and `frameStyle` place things
 * there. The container lets the pointer through. What sets `pointer-events: auto` gets its presses, and the stage none.
 */

import type { ComponentType } from "react";
import { PreviewLayer } from "../animations/index.ts";
import { CropLayer } from "../pictures/index.ts";
import { TableLayer } from "../tables/index.ts";
import { TextEditorLayer } from "../text/index.ts";

const LAYERS: Readonly<Record<string, ComponentType>> = {
  crop: CropLayer,
  table: TableLayer,
  text: TextEditorLayer,
  preview: PreviewLayer,
};

export function Layers() {
  return Object.entries(LAYERS).map(([name, Layer]) => <Layer key={name} />);
}
