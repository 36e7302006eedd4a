/** Gives the selected shapes another outline: from the ribbon, or from a gallery in the place of the context menu. */
import { defineMessages, Gallery, PopoverAt, type RibbonGallery, showDialog } from "../../ui-kit/index.ts";
import { api, type EditorCommand, type EditorState, editor, type Point } from "../editor/index.ts";
import { PRESET_SECTIONS, SHAPE_GRID } from "../shapes/index.ts";
import { availableFor, editTargets, isFillable, targetsOf, withOwnPlace } from "./targets.ts";

const t = defineMessages({ changeShape: ["更改形状", "Change Shape"] });

const presentShape = (state: EditorState) => targetsOf(state, isFillable)[0]?.presetGeometry;
const changeTo = (prst: string) =>
  editTargets(
    isFillable,
    withOwnPlace((address) => api.changeShape({ ...address, prst })),
  );

export const changeShape: RibbonGallery<EditorState> = {
  kind: "gallery",
  label: t.changeShape,
  icon: "freeform",
  ...availableFor(isFillable),
  ...SHAPE_GRID,
  sections: () => PRESET_SECTIONS,
  selected: presentShape,
  pick: changeTo,
};

function ShapeGalleryPopup({ point, close }: { readonly point: Point; readonly close: (prst?: string) => void }) {
  const selected = presentShape(editor.getState());
  return (
    <PopoverAt label={t.changeShape()} point={point} onClose={close}>
      <Gallery label={t.changeShape()} {...SHAPE_GRID} sections={PRESET_SECTIONS} selected={selected} onPick={close} />
    </PopoverAt>
  );
}

/** The command for the context menu. The gallery opens at `point`, in the window's coordinates, where the menu was. */
export function changeShapeAt(point: Point): EditorCommand {
  return {
    id: "format.changeShape",
    label: t.changeShape,
    icon: "freeform",
    hidden: (state) => targetsOf(state, isFillable).length === 0,
    ...availableFor(isFillable),
    async run() {
      const prst = await showDialog<string | undefined>((close) => <ShapeGalleryPopup point={point} close={close} />);
      if (prst) await changeTo(prst);
    },
  };
}
