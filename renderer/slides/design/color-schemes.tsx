/** Changes the theme's colours without its fonts. */
import { useState } from "react";
import { ColorButton, Dialog, defineMessages, Field, type RibbonGallery, showDialog } from "../../ui-kit/index.ts";
import { api, type EditorCommand, type EditorState, editDeck, FIT_WIDTH, setStatus } from "../editor/index.ts";
import { outsideMasterView } from "../master/index.ts";
import { inTurn } from "../whole-slides/index.ts";
import styles from "./design.module.css";
import { ACCENTS, DECK_THEMES, type DeckTheme } from "./themes.ts";

const t = defineMessages({
  colors: ["颜色", "Colors"],
  colorsNote: [
    "更换整个演示文稿的主题颜色，字体不变。",
    "Gives the whole presentation other theme colors and keeps its fonts.",
  ],
  own: ["自定义颜色…", "Customize Colors…"],
  ownTitle: ["自定义主题颜色", "Customize theme colors"],
  ownName: ["自定义", "Custom"],
  accent: ["着色 {n}", "Accent {n}"],
  applied: ["已更换主题颜色", "Theme colors changed"],
});

export const hasSlides = (state: EditorState) => state.slides.length > 0;

type Colors = DeckTheme["colors"];

async function applyColors(name: string, colors: Colors, schemeOnly: boolean): Promise<void> {
  const answer = await outsideMasterView(() =>
    inTurn(() => editDeck(() => api.applyTheme({ name, colors, schemeOnly, ...FIT_WIDTH }))),
  );
  if (answer && "error" in answer) throw new Error(answer.error);
  if (answer) setStatus(t.applied());
}

function OwnColors({ initial, close }: { readonly initial: Colors; readonly close: (colors: Colors | null) => void }) {
  const [colors, setColors] = useState(initial);
  return (
    <Dialog title={t.ownTitle()} width={400} onSubmit={() => close(colors)} onClose={() => close(null)}>
      <div className={styles.sides}>
        {ACCENTS.map((slot, index) => (
          <Field key={slot} label={t.accent({ n: index + 1 })}>
            <ColorButton
              value={colors[slot] ?? "#000000"}
              onPick={({ color }) => setColors({ ...colors, [slot]: color })}
            />
          </Field>
        ))}
      </div>
    </Dialog>
  );
}

const ownColors: EditorCommand = {
  id: "design.colors.own",
  label: t.own,
  icon: "palette",
  async run({ current }) {
    const inUse = (await api.getThemeColors(current)).map(({ slot, color }) => [slot, color] as const);
    const initial = Object.fromEntries(inUse.filter(([slot]) => ACCENTS.includes(slot)));
    const colors = await showDialog<Colors | null>((close) => <OwnColors initial={initial} close={close} />);
    if (colors) await applyColors(t.ownName(), colors, true);
  },
};

const SECTIONS = [
  {
    items: DECK_THEMES.map(({ id, label, colors }) => ({
      id,
      label,
      preview: (
        <span className={styles.scheme}>
          {label()}
          <span className={styles.accents}>
            {ACCENTS.map((slot) => (
              <span key={slot} style={{ background: colors[slot] }} />
            ))}
          </span>
        </span>
      ),
    })),
  },
];

export const colorSchemes: RibbonGallery<EditorState> = {
  kind: "gallery",
  label: t.colors,
  description: t.colorsNote,
  icon: "palette",
  enabled: hasSlides,
  columns: 1,
  itemWidth: 216,
  itemHeight: 32,
  sections: () => SECTIONS,
  selected: (state) => state.themeId,
  pick(id) {
    const theme = DECK_THEMES.find((candidate) => candidate.id === id);
    return theme && applyColors(theme.label(), theme.colors, false);
  },
  footer: [ownColors],
};
