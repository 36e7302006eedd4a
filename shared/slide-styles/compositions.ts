/** How the pages of a style are laid out: what decorates them, and where their texts stand. */

/** In px of a page of 1280 × 720. */
export type Frame = readonly [x: number, y: number, width: number, height: number];
/** Of the theme's colour scheme. */
export type ColorSlot = "lt1" | "dk1" | "lt2" | "dk2" | "accent1" | "accent2" | "accent3";

export interface Decoration {
  /** Names of preset shapes. The right angle of "rtTriangle" lies at the bottom left. */
  readonly kind: "rect" | "ellipse" | "rtTriangle";
  readonly frame: Frame;
  readonly fill: ColorSlot;
}

export interface TextPlace {
  readonly frame: Frame;
  /** In px. */
  readonly size: number;
  readonly color: ColorSlot;
  readonly isCentered?: true;
}

export interface PageDesign {
  readonly background: ColorSlot;
  /** The lowest first. */
  readonly decorations: readonly Decoration[];
  readonly title: TextPlace;
  /** The subtitle of a cover, and on other pages the room for all content. */
  readonly content: TextPlace;
}

export interface Composition {
  readonly cover: PageDesign;
  readonly page: PageDesign;
}

const rect = (fill: ColorSlot, ...frame: Frame): Decoration => ({ kind: "rect", frame, fill });
const ellipse = (fill: ColorSlot, ...frame: Frame): Decoration => ({ kind: "ellipse", frame, fill });
const wedge = (fill: ColorSlot, ...frame: Frame): Decoration => ({ kind: "rtTriangle", frame, fill });
const text = (size: number, color: ColorSlot, ...frame: Frame): TextPlace => ({ size, color, frame });
const centred = (place: TextPlace): TextPlace => ({ ...place, isCentered: true });

export const COMPOSITIONS = {
  orbit: {
    cover: {
      background: "dk2",
      decorations: [ellipse("accent1", 860, -140, 600, 600), ellipse("accent2", 1080, 380, 320, 320)],
      title: text(58, "lt1", 88, 236, 720, 150),
      content: text(24, "lt2", 88, 404, 720, 80),
    },
    page: {
      background: "lt1",
      decorations: [ellipse("lt2", 1140, -100, 240, 240), rect("accent1", 64, 60, 8, 48)],
      title: text(34, "dk2", 92, 52, 1020, 64),
      content: text(20, "dk1", 64, 148, 1152, 508),
    },
  },
  split: {
    cover: {
      background: "lt1",
      decorations: [
        rect("accent1", 820, 0, 460, 720),
        rect("accent2", 820, 580, 460, 140),
        rect("accent2", 80, 212, 72, 8),
      ],
      title: text(52, "dk2", 80, 236, 680, 150),
      content: text(24, "dk1", 80, 404, 680, 80),
    },
    page: {
      background: "lt1",
      decorations: [rect("accent1", 0, 0, 20, 720), rect("accent2", 0, 580, 20, 140)],
      title: text(34, "dk2", 64, 48, 1152, 64),
      content: text(20, "dk1", 64, 136, 1152, 520),
    },
  },
  frame: {
    cover: {
      background: "lt2",
      decorations: [
        rect("lt1", 48, 48, 1184, 624),
        rect("accent1", 48, 48, 1184, 6),
        rect("accent1", 48, 666, 1184, 6),
        rect("accent2", 600, 408, 80, 4),
      ],
      title: centred(text(54, "dk2", 140, 236, 1000, 150)),
      content: centred(text(24, "dk1", 140, 436, 1000, 80)),
    },
    page: {
      background: "lt1",
      decorations: [rect("lt2", 0, 0, 1280, 108), rect("accent1", 0, 108, 1280, 4)],
      title: text(34, "dk2", 64, 24, 1152, 60),
      content: text(20, "dk1", 64, 144, 1152, 512),
    },
  },
  slope: {
    cover: {
      background: "dk2",
      decorations: [wedge("accent1", 0, 440, 1280, 280), rect("accent2", 88, 196, 96, 8)],
      title: text(56, "lt1", 88, 220, 1040, 130),
      content: text(24, "lt2", 88, 360, 1040, 60),
    },
    page: {
      background: "lt1",
      decorations: [wedge("accent1", 0, 672, 420, 48), rect("accent2", 64, 112, 64, 4)],
      title: text(34, "dk2", 64, 44, 1152, 60),
      content: text(20, "dk1", 64, 140, 1152, 508),
    },
  },
  stripes: {
    cover: {
      background: "lt2",
      decorations: [rect("accent1", 0, 0, 48, 720), rect("accent2", 48, 0, 24, 720), rect("accent3", 72, 0, 12, 720)],
      title: text(56, "dk2", 148, 236, 1000, 150),
      content: text(24, "dk1", 148, 404, 1000, 80),
    },
    page: {
      background: "lt1",
      decorations: [rect("accent1", 0, 0, 1280, 12), rect("accent2", 0, 12, 1280, 6), rect("accent3", 0, 18, 1280, 3)],
      title: text(34, "dk2", 64, 52, 1152, 60),
      content: text(20, "dk1", 64, 136, 1152, 520),
    },
  },
} satisfies Record<string, Composition>;
