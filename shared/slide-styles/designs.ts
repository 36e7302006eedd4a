/** The page designs of each style: decorations, frames of texts, and the look of the content. */

/** A frame in px, on a page of 1280 × 720. */
export type Frame = readonly [x: number, y: number, width: number, height: number];
/** The slots of the theme's colour scheme. */
export type ColorSlot = "lt1" | "dk1" | "lt2" | "dk2" | "accent1" | "accent2" | "accent3";

export interface Decoration {
  /** The names of preset shapes. "rtTriangle" has its right angle at the bottom left. */
  readonly kind: "rect" | "ellipse" | "rtTriangle";
  readonly frame: Frame;
  readonly fill: ColorSlot;
}

export interface TextPlace {
  readonly frame: Frame;
  /** The font size in px. */
  readonly size: number;
  readonly color: ColorSlot;
  readonly isCentered?: true;
  /** The text is aligned with the upper edge of its frame. By default, only titles are aligned with the lower one. */
  readonly isAtTop?: true;
}

export interface PageDesign {
  readonly background: ColorSlot;
  /** The decorations, from the back to the front. */
  readonly decorations: readonly Decoration[];
  readonly title: TextPlace;
  /** The subtitle of a cover. On other pages, the area for all content. */
  readonly content: TextPlace;
}

/** A page with a third text: speaker and date on a cover, or the number on the first page of a section. */
export interface OpeningDesign extends PageDesign {
  readonly note: TextPlace;
}

/** The look of the elements in the content area. */
export interface ContentLook {
  /** Cards have a fill, an outline, a line above, a bar at the left, or a coloured head. */
  readonly cards: "filled" | "outlined" | "ruled" | "barred" | "headed";
  readonly steps: "arrows" | "line" | "numbers";
  /** The page's conclusion is on a dark fill, on a light one, or beside a bar. */
  readonly callout: "band" | "tint" | "bar";
  readonly corners: "square" | "round";
}

export interface StyleDesign {
  readonly cover: OpeningDesign;
  readonly section: OpeningDesign;
  readonly page: PageDesign;
  readonly look: ContentLook;
  /** The fonts for Chinese texts. Both come with Windows or Office. */
  readonly chineseFonts: readonly [titles: string, texts: string];
  /** The main accent colour of the content, if it isn't the first. */
  readonly lead?: "accent2";
  /** The purposes that the style is suited for, from which a model chooses. */
  readonly suits: string;
  /** The style has light text on dark pages. */
  readonly isDark?: true;
}

const rect = (fill: ColorSlot, ...frame: Frame): Decoration => ({ kind: "rect", frame, fill });
const ellipse = (fill: ColorSlot, ...frame: Frame): Decoration => ({ kind: "ellipse", frame, fill });
const wedge = (fill: ColorSlot, ...frame: Frame): Decoration => ({ kind: "rtTriangle", frame, fill });
const text = (size: number, color: ColorSlot, ...frame: Frame): TextPlace => ({ size, color, frame });
const centred = (place: TextPlace): TextPlace => ({ ...place, isCentered: true });
const hanging = (place: TextPlace): TextPlace => ({ ...place, isAtTop: true });

const SANS = ["Microsoft YaHei", "Microsoft YaHei"] as const;

/** The designs by the ids of their themes. */
export const DESIGNS: Readonly<Record<string, StyleDesign>> = {
  clear: {
    suits: "white and exact, as consultants write: reviews, analyses, proposals",
    chineseFonts: SANS,
    look: { cards: "ruled", steps: "arrows", callout: "tint", corners: "square" },
    cover: {
      background: "lt1",
      decorations: [
        rect("accent1", 960, 0, 320, 480),
        rect("dk2", 1120, 320, 160, 400),
        rect("accent2", 960, 480, 160, 80),
        rect("accent1", 80, 96, 56, 8),
      ],
      title: text(54, "dk2", 80, 168, 800, 208),
      content: text(26, "dk1", 80, 400, 800, 168),
      note: text(20, "dk1", 80, 612, 800, 36),
    },
    section: {
      background: "lt2",
      decorations: [rect("accent1", 0, 0, 24, 720), rect("accent1", 80, 428, 56, 6)],
      title: text(46, "dk2", 80, 268, 900, 136),
      content: text(24, "dk1", 80, 460, 900, 80),
      note: text(88, "accent1", 80, 120, 400, 120),
    },
    page: {
      background: "lt1",
      decorations: [rect("accent1", 64, 0, 56, 8)],
      title: text(32, "dk2", 64, 28, 1152, 84),
      content: text(20, "dk1", 64, 152, 1152, 492),
    },
  },
  ink: {
    suits: "dark blue and gold, composed: banks, boards, annual plans, budgets",
    chineseFonts: SANS,
    look: { cards: "headed", steps: "arrows", callout: "band", corners: "square" },
    cover: {
      background: "dk2",
      decorations: [
        rect("accent1", 0, 560, 1280, 160),
        rect("accent2", 0, 556, 1280, 4),
        rect("accent2", 88, 148, 4, 332),
      ],
      title: text(54, "lt1", 128, 140, 1000, 208),
      content: text(26, "lt2", 128, 376, 1000, 160),
      note: text(20, "lt1", 128, 620, 1000, 36),
    },
    section: {
      background: "dk2",
      decorations: [rect("accent2", 400, 212, 4, 296)],
      title: text(46, "lt1", 448, 220, 744, 136),
      content: text(24, "lt2", 448, 384, 744, 108),
      note: text(128, "lt2", 88, 264, 296, 168),
    },
    page: {
      background: "lt1",
      decorations: [rect("dk2", 0, 0, 1280, 104), rect("accent2", 0, 104, 1280, 4)],
      title: text(30, "lt1", 64, 14, 1152, 76),
      content: text(20, "dk1", 64, 140, 1152, 504),
    },
  },
  vermilion: {
    suits: "sober red, centred titles: public authorities, party and state, formal reports",
    chineseFonts: ["SimHei", "Microsoft YaHei"],
    look: { cards: "outlined", steps: "arrows", callout: "band", corners: "square" },
    cover: {
      background: "lt1",
      decorations: [
        rect("accent1", 0, 0, 1280, 96),
        rect("accent1", 0, 592, 1280, 128),
        rect("accent2", 0, 100, 1280, 3),
        rect("accent2", 0, 585, 1280, 3),
      ],
      title: centred(text(54, "accent1", 120, 184, 1040, 192)),
      content: centred(text(26, "dk1", 120, 404, 1040, 160)),
      note: centred(text(22, "lt1", 120, 638, 1040, 40)),
    },
    section: {
      background: "accent1",
      decorations: [rect("lt2", 560, 264, 160, 3)],
      title: centred(text(48, "lt1", 120, 288, 1040, 120)),
      content: centred(text(24, "lt1", 120, 428, 1040, 80)),
      note: centred(text(64, "lt2", 440, 152, 400, 96)),
    },
    page: {
      background: "lt1",
      decorations: [
        rect("accent1", 0, 0, 1280, 12),
        rect("accent1", 64, 112, 1152, 4),
        rect("accent1", 64, 119, 1152, 1),
      ],
      title: centred(text(32, "accent1", 64, 24, 1152, 80)),
      content: text(20, "dk1", 64, 148, 1152, 496),
    },
  },
  coast: {
    suits: "large and bright: product launches, campaigns, marketing",
    chineseFonts: SANS,
    look: { cards: "filled", steps: "numbers", callout: "band", corners: "round" },
    cover: {
      background: "dk2",
      decorations: [ellipse("accent1", 720, -120, 960, 960), ellipse("accent2", 1000, 440, 420, 420)],
      title: text(68, "lt1", 80, 128, 620, 264),
      content: text(28, "lt2", 80, 424, 600, 168),
      note: text(20, "lt2", 80, 620, 600, 36),
    },
    section: {
      background: "accent1",
      decorations: [ellipse("dk2", 880, 200, 720, 720), ellipse("accent2", 1080, -80, 280, 280)],
      title: text(56, "lt1", 80, 264, 780, 152),
      content: text(26, "lt1", 80, 440, 760, 96),
      note: text(96, "lt1", 80, 112, 400, 132),
    },
    page: {
      background: "lt1",
      decorations: [ellipse("accent2", 1184, -64, 160, 160), ellipse("accent1", 1132, -44, 72, 72)],
      title: text(38, "dk2", 64, 32, 1048, 92),
      content: text(20, "dk1", 64, 152, 1152, 492),
    },
  },
  linen: {
    suits: "serif on cream, unhurried: annual reports, culture, brand stories",
    chineseFonts: ["SimSun", "Microsoft YaHei"],
    look: { cards: "ruled", steps: "numbers", callout: "bar", corners: "square" },
    cover: {
      background: "lt2",
      decorations: [
        rect("lt1", 40, 40, 1200, 640),
        rect("accent1", 88, 96, 1104, 2),
        rect("accent1", 88, 592, 1104, 2),
      ],
      title: text(64, "dk2", 88, 144, 960, 264),
      content: text(26, "dk1", 88, 444, 960, 136),
      note: text(20, "dk1", 88, 612, 960, 36),
    },
    section: {
      background: "dk2",
      decorations: [rect("accent3", 88, 416, 1104, 1)],
      title: text(52, "lt1", 88, 264, 1104, 128),
      content: text(24, "lt2", 88, 444, 960, 88),
      note: text(72, "accent3", 88, 112, 400, 112),
    },
    page: {
      background: "lt1",
      decorations: [rect("accent1", 64, 40, 1152, 1), rect("accent1", 64, 660, 1152, 1)],
      title: text(34, "dk2", 64, 52, 1152, 80),
      content: text(20, "dk1", 64, 156, 1152, 484),
    },
  },
  amber: {
    suits: "warm and friendly: schools, training, workshops",
    chineseFonts: SANS,
    look: { cards: "filled", steps: "line", callout: "tint", corners: "round" },
    cover: {
      background: "lt2",
      decorations: [
        ellipse("accent1", 840, 88, 544, 544),
        ellipse("lt1", 928, 176, 368, 368),
        ellipse("accent2", 776, 456, 176, 176),
        rect("dk2", 0, 696, 1280, 24),
      ],
      title: text(56, "dk2", 80, 144, 680, 220),
      content: text(26, "dk1", 80, 388, 660, 176),
      note: text(20, "dk1", 80, 608, 660, 36),
    },
    section: {
      background: "lt2",
      decorations: [ellipse("accent1", 88, 216, 288, 288), rect("dk2", 0, 696, 1280, 24)],
      title: text(48, "dk2", 440, 228, 760, 128),
      content: text(24, "dk1", 440, 380, 760, 96),
      note: centred(text(112, "lt1", 112, 280, 240, 160)),
    },
    page: {
      background: "lt1",
      decorations: [ellipse("accent1", 64, 68, 44, 44), ellipse("accent2", 94, 92, 24, 24)],
      title: text(34, "dk2", 136, 28, 1080, 88),
      content: text(20, "dk1", 64, 144, 1152, 500),
    },
  },
  night: {
    suits: "light on near-black: technology, data, developer events",
    chineseFonts: SANS,
    isDark: true,
    look: { cards: "filled", steps: "line", callout: "bar", corners: "square" },
    cover: {
      background: "dk1",
      decorations: [
        rect("dk2", 800, 0, 480, 720),
        rect("accent1", 800, 0, 6, 720),
        rect("accent1", 880, 440, 48, 200),
        rect("accent2", 952, 344, 48, 296),
        rect("accent1", 1024, 248, 48, 392),
        rect("accent3", 1096, 152, 48, 488),
      ],
      title: text(54, "lt1", 72, 152, 680, 224),
      content: text(24, "lt2", 72, 400, 680, 168),
      note: text(20, "accent1", 72, 616, 680, 36),
    },
    section: {
      background: "dk2",
      decorations: [rect("accent1", 0, 0, 1280, 6), rect("accent1", 72, 420, 120, 4)],
      title: text(50, "lt1", 72, 264, 1000, 132),
      content: text(24, "lt2", 72, 452, 1000, 88),
      note: text(80, "accent1", 72, 120, 400, 116),
    },
    page: {
      background: "dk1",
      decorations: [rect("accent1", 0, 44, 6, 64)],
      title: text(32, "lt1", 64, 32, 1152, 84),
      content: text(20, "lt2", 64, 144, 1152, 500),
    },
  },
  paper: {
    suits: "black on white with the title in a column of its own: editorial, design, strategy in few words",
    chineseFonts: SANS,
    look: { cards: "ruled", steps: "numbers", callout: "bar", corners: "square" },
    cover: {
      background: "lt1",
      decorations: [rect("accent1", 64, 64, 40, 40), rect("dk1", 64, 508, 1152, 2)],
      title: text(76, "dk1", 64, 160, 1152, 316),
      content: text(26, "dk1", 64, 536, 816, 136),
      note: text(20, "dk1", 912, 540, 304, 64),
    },
    section: {
      background: "dk1",
      decorations: [rect("accent1", 400, 120, 40, 40)],
      title: text(60, "lt1", 400, 208, 816, 220),
      content: text(26, "lt2", 400, 456, 816, 104),
      note: text(120, "lt1", 64, 88, 304, 160),
    },
    page: {
      background: "lt1",
      decorations: [rect("accent1", 64, 56, 24, 24)],
      title: hanging(text(32, "dk1", 64, 104, 256, 440)),
      content: text(20, "dk1", 360, 56, 856, 588),
    },
  },
  graphite: {
    suits: "grey with one signal colour: industry, engineering, project reviews",
    lead: "accent2",
    chineseFonts: SANS,
    look: { cards: "barred", steps: "arrows", callout: "band", corners: "square" },
    cover: {
      background: "accent1",
      decorations: [
        rect("lt1", 0, 0, 832, 720),
        rect("dk1", 904, 432, 88, 288),
        rect("dk1", 1016, 296, 88, 424),
        rect("accent2", 1128, 160, 88, 560),
        rect("accent2", 80, 116, 96, 12),
      ],
      title: text(54, "dk1", 80, 168, 680, 220),
      content: text(26, "dk1", 80, 412, 680, 168),
      note: text(20, "dk1", 80, 612, 680, 36),
    },
    section: {
      background: "accent1",
      decorations: [rect("accent2", 0, 0, 320, 720)],
      title: text(48, "lt1", 392, 232, 808, 136),
      content: text(24, "lt2", 392, 392, 808, 96),
      note: centred(text(128, "lt1", 40, 264, 240, 176)),
    },
    page: {
      background: "lt1",
      decorations: [rect("lt2", 0, 0, 1280, 116), rect("accent2", 0, 0, 16, 116)],
      title: text(32, "dk1", 64, 16, 1152, 84),
      content: text(20, "dk1", 64, 148, 1152, 496),
    },
  },
  jade: {
    suits: "green and calm: health, sustainability, research",
    chineseFonts: SANS,
    look: { cards: "outlined", steps: "line", callout: "tint", corners: "round" },
    cover: {
      background: "dk2",
      decorations: [wedge("accent1", 0, 432, 1280, 288), wedge("accent2", 0, 608, 640, 112)],
      title: text(54, "lt1", 80, 88, 1000, 168),
      content: text(26, "lt2", 80, 272, 1000, 148),
      note: text(20, "lt1", 80, 48, 1000, 36),
    },
    section: {
      background: "lt2",
      decorations: [wedge("accent1", 0, 584, 1280, 136)],
      title: text(48, "dk2", 232, 200, 968, 132),
      content: text(24, "dk1", 232, 356, 968, 96),
      note: text(96, "accent1", 80, 204, 144, 132),
    },
    page: {
      background: "lt1",
      decorations: [rect("accent1", 0, 0, 32, 720), rect("accent2", 0, 600, 32, 120)],
      title: text(32, "dk2", 80, 28, 1136, 84),
      content: text(20, "dk1", 80, 136, 1136, 508),
    },
  },
  iris: {
    suits: "violet and confident: start-ups, pitches, new ideas",
    chineseFonts: SANS,
    look: { cards: "headed", steps: "numbers", callout: "band", corners: "round" },
    cover: {
      background: "accent1",
      decorations: [
        ellipse("dk2", -260, 440, 560, 560),
        ellipse("accent2", 1000, -200, 440, 440),
        ellipse("dk2", 1088, -112, 264, 264),
      ],
      title: centred(text(62, "lt1", 160, 168, 960, 208)),
      content: centred(text(26, "lt1", 320, 404, 640, 168)),
      note: centred(text(20, "lt1", 320, 620, 640, 36)),
    },
    section: {
      background: "dk2",
      decorations: [ellipse("accent1", 800, 60, 600, 600)],
      title: text(52, "lt1", 80, 264, 700, 136),
      content: text(24, "lt2", 80, 424, 700, 96),
      note: text(96, "lt2", 80, 108, 400, 132),
    },
    page: {
      background: "lt1",
      decorations: [
        rect("accent1", 0, 0, 1280, 10),
        ellipse("accent2", 1176, 64, 40, 40),
        ellipse("dk2", 1152, 64, 40, 40),
      ],
      title: text(36, "dk2", 64, 32, 1024, 88),
      content: text(20, "dk1", 64, 152, 1152, 492),
    },
  },
  rose: {
    suits: "soft and personal: people, recruiting, events",
    chineseFonts: SANS,
    look: { cards: "filled", steps: "line", callout: "bar", corners: "round" },
    cover: {
      background: "lt2",
      decorations: [
        rect("accent1", 0, 0, 440, 720),
        ellipse("accent2", 200, 120, 480, 480),
        ellipse("lt1", 280, 200, 320, 320),
      ],
      title: text(54, "dk2", 740, 136, 476, 256),
      content: text(26, "dk1", 740, 416, 476, 168),
      note: text(20, "dk1", 740, 612, 476, 36),
    },
    section: {
      background: "accent1",
      decorations: [ellipse("dk2", 960, 360, 560, 560)],
      title: text(52, "lt1", 80, 264, 840, 136),
      content: text(24, "lt1", 80, 424, 840, 96),
      note: text(88, "lt2", 80, 120, 400, 120),
    },
    page: {
      background: "lt1",
      decorations: [rect("lt2", 0, 0, 1280, 120), ellipse("accent1", 64, 62, 32, 32)],
      title: text(34, "dk2", 120, 20, 1096, 80),
      content: text(20, "dk1", 64, 148, 1152, 496),
    },
  },
};
