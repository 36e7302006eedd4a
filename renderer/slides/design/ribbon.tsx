import { defineMessages, type RibbonGallery, type RibbonGroup, type RibbonTab } from "../../ui-kit/index.ts";
import { api, type EditorState, editDeck, FIT_WIDTH, select, setStatus } from "../editor/index.ts";
import { outsideMasterView } from "../master/index.ts";
import { inTurn } from "../whole-slides/index.ts";
import { formatBackground } from "./background.ts";
import { colorSchemes, hasSlides } from "./color-schemes.tsx";
import styles from "./design.module.css";
import { slideSizeMenu } from "./slide-size.tsx";
import { DESIGN_TAB_ID } from "./theme-in-use.ts";
import { ACCENTS, DECK_THEMES, type DeckTheme } from "./themes.ts";

const t = defineMessages({
  design: ["设计", "Design"],
  themes: ["主题", "Themes"],
  customize: ["自定义", "Customize"],
  applying: ["正在应用主题…", "Applying the theme…"],
  applied: ["已应用主题“{name}”", "Theme “{name}” applied"],
});

function ThemePreview({ theme: { colors, majorFont, label } }: { readonly theme: DeckTheme }) {
  return (
    <span
      className={styles.theme}
      style={{ background: colors.lt1, color: colors.dk1, fontFamily: `"${majorFont}", var(--ui-font)` }}
    >
      <span className={styles.themeName} style={{ color: colors.dk2 }}>
        {label()}
      </span>
      <span className={styles.accents}>
        {ACCENTS.map((slot) => (
          <span key={slot} style={{ background: colors[slot] }} />
        ))}
      </span>
    </span>
  );
}

async function applyTheme({ label, colors, majorFont, minorFont }: DeckTheme): Promise<void> {
  const name = label();
  setStatus(t.applying());
  const answer = await outsideMasterView(() =>
    inTurn(() => editDeck(() => api.applyTheme({ name, colors, majorFont, minorFont, ...FIT_WIDTH }))),
  );
  if (!answer) return setStatus("");
  if ("error" in answer) throw new Error(answer.error);
  select([]);
  setStatus(t.applied({ name }));
}

const SECTIONS = [
  {
    items: DECK_THEMES.map((theme) => ({ id: theme.id, label: theme.label, preview: <ThemePreview theme={theme} /> })),
  },
];

const themeGallery: RibbonGallery<EditorState> = {
  kind: "gallery",
  label: t.themes,
  icon: "theme",
  enabled: hasSlides,
  inline: 9,
  columns: 4,
  itemWidth: 104,
  itemHeight: 66,
  sections: () => SECTIONS,
  selected: (state) => state.themeId,
  pick(id) {
    const theme = DECK_THEMES.find((candidate) => candidate.id === id);
    return theme && applyTheme(theme);
  },
};

const THEMES_GROUP: RibbonGroup<EditorState> = { id: "themes", label: t.themes, icon: "theme", items: [themeGallery] };

/** The groups with settings that apply to all slides. They are also shown in the master view. */
export const THEME_GROUPS: readonly RibbonGroup<EditorState>[] = [
  THEMES_GROUP,
  { id: "themeParts", label: t.customize, icon: "palette", items: [colorSchemes, slideSizeMenu] },
];

export const DESIGN_TAB: RibbonTab<EditorState> = {
  id: DESIGN_TAB_ID,
  label: t.design,
  groups: [
    THEMES_GROUP,
    { id: "customize", label: t.customize, icon: "background", items: [colorSchemes, slideSizeMenu, formatBackground] },
  ],
};
