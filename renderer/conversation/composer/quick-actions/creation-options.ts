/** The options for posters and pieces of music. */
import type { IconName } from "../../../ui-kit/index.ts";

export interface CreationOption {
  readonly id: string;
  readonly name: readonly [zh: string, en: string];
  /** The address of a small symbol, which is drawn in the text's colour. */
  readonly sign?: string;
  /** The address of a sample picture. */
  readonly picture?: string;
}

export interface OptionTable {
  readonly name: readonly [zh: string, en: string];
  readonly icon: IconName;
  /** The first option is the default, and leaves the choice to the agent. */
  readonly options: readonly [CreationOption, ...CreationOption[]];
}

const ratio = (across: number, down: number): CreationOption => ({
  id: `${across}:${down}`,
  name: [`${across}:${down}`, `${across}:${down}`],
  sign: `/icons/creative-poster/${across}_${down}.svg`,
});

const sample = (id: string, zh: string, en: string): CreationOption => ({
  id,
  name: [zh, en],
  picture: `/icons/creative-poster/${id}.jpg`,
});

const plain = (zh: string, en: string): CreationOption => ({ id: zh, name: [zh, en] });

export const OPTION_TABLES = {
  posterStyle: {
    name: ["风格", "Style"],
    icon: "palette",
    options: [
      { id: "auto", name: ["自动", "Automatic"], picture: "/icons/creative-poster/auto.png" },
      sample("minimalist-business", "极简商务", "Minimal business"),
      sample("guochao-chinese-style", "国潮中国风", "Modern Chinese"),
      sample("futuristic-tech", "科技未来感", "Futuristic"),
      sample("flat-illustration", "扁平插画", "Flat illustration"),
      sample("realistic-photography", "写实摄影", "Photographic"),
      sample("watercolor-handdrawn", "水彩手绘", "Watercolour"),
      sample("cartoon-style", "卡通风", "Cartoon"),
      sample("pixel-art", "像素风", "Pixel art"),
    ],
  },
  posterRatio: {
    name: ["比例", "Shape"],
    icon: "crop",
    options: [
      { id: "auto", name: ["自动", "Automatic"], sign: "/icons/creative-poster/auto.svg" },
      ratio(9, 16),
      ratio(2, 3),
      ratio(3, 4),
      ratio(1, 1),
      ratio(4, 3),
      ratio(3, 2),
      ratio(16, 9),
    ],
  },
  musicStyle: {
    name: ["风格", "Style"],
    icon: "music",
    options: [
      plain("随机", "Any"),
      plain("哥特金属", "Gothic metal"),
      plain("硬核摇滚", "Hard rock"),
      plain("流行摇滚", "Pop rock"),
      plain("交响金属", "Symphonic metal"),
      plain("清新流行", "Light pop"),
      plain("校园流行", "Campus pop"),
      plain("甜宠流行", "Sweet pop"),
    ],
  },
  musicTimbre: {
    name: ["音色", "Voice"],
    icon: "voice",
    options: [plain("随机", "Any"), plain("男", "Male"), plain("女", "Female")],
  },
} as const satisfies Record<string, OptionTable>;

export type OptionKind = keyof typeof OPTION_TABLES;
