/** Lists the shapes of the drawing layer. For members of groups, the positions on the sheet are computed. */
import type { Box, Grid } from "../../reading/drawings/placement.ts";
import { boxOfCorners, type Corners, cornersOfBox, readCorners } from "./grid.ts";
import { ART, type ArtRecord, artRecords, readProperties, type ShapeProperties } from "./office-art.ts";
import { Fields } from "./records.ts";

export interface PlacedShape {
  readonly kind: number;
  readonly isDeleted: boolean;
  readonly flipH: boolean;
  readonly flipV: boolean;
  readonly properties: ShapeProperties;
  readonly corners?: Corners;
  readonly hasObject: boolean;
  readonly hasText: boolean;
}

/** The frame of a group on the sheet, and the coordinate system of its children. */
interface GroupFrame {
  readonly own: Box;
  readonly placed: Box;
}

const boxOfEdges = (fields: Fields): Box => {
  const [x, y, right, bottom] = [fields.i32(), fields.i32(), fields.i32(), fields.i32()];
  return { x, y, width: right - x, height: bottom - y };
};

function withinGroup(box: Box, { own, placed }: GroupFrame): Box {
  const [across, down] = [placed.width / (own.width || 1), placed.height / (own.height || 1)];
  return {
    x: placed.x + (box.x - own.x) * across,
    y: placed.y + (box.y - own.y) * down,
    width: box.width * across,
    height: box.height * down,
  };
}

export function* shapesOf(bytes: Uint8Array, grid: Grid, group?: GroupFrame): Generator<PlacedShape> {
  let frame = group;
  for (const { type, data } of artRecords(bytes)) {
    if (type === ART.groupOfShapes) {
      yield* shapesOf(data, grid, frame);
      continue;
    }
    if (type !== ART.shape) {
      // The drawing layer is a single record, which contains the groups.
      if (type === 0xf002) yield* shapesOf(data, grid, frame);
      continue;
    }
    const parts = new Map<number, ArtRecord>(Array.from(artRecords(data), (part) => [part.type, part]));
    const kind = parts.get(ART.shapeKind);
    const flags = kind ? new Fields(kind.data).skip(4).u32() : 0;
    const [anchor, childAnchor] = [parts.get(ART.anchor), parts.get(ART.childAnchor)];
    const corners = anchor
      ? readCorners(new Fields(anchor.data), grid)
      : childAnchor && frame
        ? cornersOfBox(withinGroup(boxOfEdges(new Fields(childAnchor.data)), frame), grid)
        : undefined;
    const groupFrame = parts.get(ART.groupFrame);
    // The first shape in a group is the frame of the group itself.
    if (groupFrame && corners)
      frame = { own: boxOfEdges(new Fields(groupFrame.data)), placed: boxOfCorners(corners, grid) };
    yield {
      kind: kind?.instance ?? 0,
      isDeleted: (flags & 0x08) !== 0 || groupFrame !== undefined,
      flipH: (flags & 0x40) !== 0,
      flipV: (flags & 0x80) !== 0,
      properties: readProperties(parts.get(ART.properties)),
      ...(corners && { corners }),
      hasObject: parts.has(ART.object),
      hasText: parts.has(ART.textBox),
    };
  }
}
