import { PopupCommand, type PopupContent, type RibbonGroup, usePerform } from "../../ui-kit/index.ts";
import { currentSlide, type EditorState, useEditor } from "../editor/index.ts";
import {
  addSlide,
  deleteSlides,
  duplicateSlides,
  newSlide,
  ON_SLIDES,
  resetSlide,
  SLIDE_ENTRIES,
  setLayout,
} from "./commands.ts";
import styles from "./layout-gallery.module.css";
import { LayoutGallery } from "./layout-gallery.tsx";
import { designsFor } from "./layout-in-use.ts";
import { addSection, sectionMenu } from "./sections.tsx";
import { t } from "./texts.ts";

interface LayoutChoiceProps {
  readonly close: () => void;
  readonly pick: (path: string) => unknown;
  readonly showsPresent?: boolean;
}

function LayoutChoice({ close, pick, showsPresent = false }: LayoutChoiceProps) {
  const layouts = useEditor((state) => state.layouts);
  const slide = useEditor(currentSlide);
  const size = useEditor((state) => state.size);
  const perform = usePerform();
  const onPick = (path: string) => {
    close();
    perform(() => pick(path));
  };
  const selected = showsPresent ? slide?.layoutPath : undefined;
  return <LayoutGallery designs={designsFor(slide, layouts)} size={size} selected={selected} onPick={onPick} />;
}

const LayoutPopup: PopupContent = ({ close }) => <LayoutChoice close={close} pick={setLayout} showsPresent />;

const NewSlidePopup: PopupContent = ({ close }) => (
  <>
    <LayoutChoice close={close} pick={addSlide} />
    <div className={styles.footer}>
      {[duplicateSlides, ...SLIDE_ENTRIES, deleteSlides].map((command) => (
        <PopupCommand key={command.id} command={command} close={close} />
      ))}
    </div>
  </>
);

export const SLIDES_GROUP: RibbonGroup<EditorState> = {
  id: "slides",
  label: t.slides,
  icon: "slide",
  items: [
    { kind: "split", command: newSlide, popup: NewSlidePopup },
    {
      kind: "stack",
      items: [
        { kind: "menu", label: t.layout, icon: "layout", ...ON_SLIDES, popup: LayoutPopup },
        { ...resetSlide, label: t.reset },
        {
          kind: "menu",
          label: t.section,
          icon: "section",
          ...ON_SLIDES,
          items: (state) => [addSection, ...sectionMenu(state)],
        },
      ],
    },
  ],
};
