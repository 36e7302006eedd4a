/** Highlights the chapter of a new page in the menu of all chapters, if this menu is typed on each page. */
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { type Chapter, chapterMenus } from "../habits/chapter-menu.ts";
import { moveOp, nodeOp } from "../node-ops.ts";

interface ChapterSetOff {
  /** The index of a page in the same chapter as the new page. */
  readonly like?: number | undefined;
  /** The ops that highlight the chapter in a copied menu. */
  readonly ops: OpRecord[];
  /** A notice if the chapter can't be determined. */
  readonly notices: string[];
}

export function withChapterHighlighted(
  slides: readonly RenderSlide[],
  { copied, place, title }: { readonly copied: number; readonly place: number; readonly title: string },
): ChapterSetOff {
  const menus = chapterMenus(slides);
  const [menu, slide] = [menus[copied], slides[copied]];
  if (!menu || !slide) return { ops: [], notices: [] };
  const before = menus.slice(0, place).findLast((each) => each)?.current.name;
  const after = menus.slice(place).find((each) => each)?.current.name;
  const titled = menu.chapters.filter(({ name }) => title.includes(name) || (title && name.includes(title)));
  const known = titled.length === 1 ? titled[0]?.name : before === after ? before : undefined;
  const name = known ?? before ?? menu.current.name;
  const chapter = menu.chapters.find((each) => each.name === name);
  const notices =
    known === undefined
      ? [
          `The menu sets off "${name}", as on the page before. If the new page begins another chapter, set that off instead.`,
        ]
      : [];
  const like = menus.findIndex((each) => each?.current.name === name);
  // Each chapter may have its own colour.
  const look = menus[like]?.current ?? menu.current;
  const ops =
    !chapter || chapter === menu.current
      ? []
      : [...dressed(menu.current, chapter), ...dressed(chapter, look), ...marked(menu.current, chapter, look, slide)];
  return { like: like < 0 ? undefined : like, ops, notices };
}

function dressed({ info }: Chapter, like: Chapter): OpRecord[] {
  const { textColor: color, fontSizePt, fill } = like.info;
  const font = {
    ...(color && { color }),
    ...(fontSizePt !== info.fontSizePt && fontSizePt && { fontSizePt }),
    bold: like.isBold,
  };
  return [
    nodeOp("setFont", 0, info, { font }),
    ...(fill === info.fill ? [] : [nodeOp("setFill", 0, info, { fill: fill ?? "none" })]),
  ];
}

/** Moves the shapes that highlight one chapter to the name of another. */
function marked({ info, marks }: Chapter, chapter: Chapter, like: Chapter, slide: RenderSlide): OpRecord[] {
  const [right, down] = [chapter.info.x - info.x, chapter.info.y - info.y];
  const moves = marks.flatMap((mark, at) => {
    const fill = like.marks[at]?.fill;
    return [
      moveOp({ slide, slideIndex: 0 }, mark, { x: mark.x + right, y: mark.y + down }),
      ...(fill && fill !== mark.fill ? [nodeOp("setFill", 0, mark, { fill })] : []),
    ];
  });
  return marks.length > 0 ? [...moves, nodeOp("reorderElement", 0, chapter.info, { dir: "front" })] : [];
}
