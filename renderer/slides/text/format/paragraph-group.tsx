import type { ParagraphPatch } from "../../../../pptx-runtime/contract/index.ts";
import { type IconName, type RibbonGroup, showDialog } from "../../../ui-kit/index.ts";
import { type EditorCommand, type EditorState, editor, reportFailure } from "../../editor/index.ts";
import { changeParagraphs } from "./apply.ts";
import { anchorMenu, directionMenu } from "./frame-menus.ts";
import { ON_TEXT, textSummary } from "./selected-text.ts";
import { SpacingDialog } from "./spacing-dialog.tsx";
import { t } from "./texts.ts";

const BULLET_CHARS = ["•", "○", "■", "□", "◆", "➢", "✓", "–"];
const LINE_SPACINGS = [100, 115, 150, 200, 250, 300];

function setting(id: string, label: EditorCommand["label"], patch: ParagraphPatch): EditorCommand {
  return { ...ON_TEXT, id: `text.${id}`, label, run: (state) => changeParagraphs(state, patch) };
}

function alignTo(align: "left" | "center" | "right" | "justify", icon: IconName, key: string): EditorCommand {
  return {
    ...setting(align, t[align], { align }),
    icon,
    keys: [key],
    checked: (state) => textSummary(state).align === align,
  };
}

function list(name: "bullets" | "numbering", bullet: "char" | "number"): EditorCommand {
  const checked = (state: EditorState) => textSummary(state).bullet === bullet;
  const run = (state: EditorState) => changeParagraphs(state, { bullet: checked(state) ? "none" : bullet });
  return { ...ON_TEXT, id: `text.${name}`, label: t[name], icon: name, checked, run };
}

const bulletChoices: EditorCommand[] = [
  { ...setting("bullet.none", t.none, { bullet: "none" }), checked: (state) => textSummary(state).bullet === "none" },
  ...BULLET_CHARS.map((bulletChar) => ({
    ...setting(`bullet.${bulletChar}`, bulletChar, { bullet: "char", bulletChar }),
    checked: (state: EditorState) => textSummary(state).bulletChar === bulletChar,
  })),
];

const spacingChoices = LINE_SPACINGS.map((lineSpacingPct) => ({
  ...setting(`lineSpacing.${lineSpacingPct}`, (lineSpacingPct / 100).toFixed(lineSpacingPct % 10 ? 2 : 1), {
    lineSpacingPct,
  }),
  checked: (state: EditorState) => textSummary(state).lineSpacingPct === lineSpacingPct,
}));

const spacingOptions: EditorCommand = {
  ...ON_TEXT,
  id: "text.spacing",
  label: t.spacingOptions,
  run: (state) =>
    showDialog((close) => (
      <SpacingDialog
        present={textSummary(state)}
        close={(patch) => {
          close();
          if (patch) changeParagraphs(editor.getState(), patch).catch(reportFailure);
        }}
      />
    )),
};

export const ALIGNMENTS = [
  alignTo("left", "alignLeft", "Mod+L"),
  alignTo("center", "alignCenter", "Mod+E"),
  alignTo("right", "alignRight", "Mod+R"),
  alignTo("justify", "alignJustify", "Mod+J"),
];

export const PARAGRAPH_GROUP: RibbonGroup<EditorState> = {
  id: "paragraph",
  label: t.paragraph,
  icon: "paragraph",
  launcher: spacingOptions,
  items: [
    {
      kind: "rows",
      rows: [
        [
          { kind: "split", command: list("bullets", "char"), items: bulletChoices },
          list("numbering", "number"),
          "separator",
          { ...setting("outdent", t.outdent, { indentDelta: -1 }), icon: "outdent", keys: ["Alt+Shift+ArrowLeft"] },
          { ...setting("indent", t.indent, { indentDelta: 1 }), icon: "indent", keys: ["Alt+Shift+ArrowRight"] },
          "separator",
          {
            ...ON_TEXT,
            kind: "menu",
            label: t.lineSpacing,
            icon: "lineSpacing",
            items: [...spacingChoices, "separator", spacingOptions],
          },
        ],
        [...ALIGNMENTS, "separator", directionMenu, anchorMenu],
      ],
    },
  ],
};
