/** Colours and fonts for presentations. */

export interface DeckTheme {
  readonly id: string;
  readonly name: readonly [zh: string, en: string];
  /** The colours by the slots of the colour scheme, with "#". */
  readonly colors: Readonly<Record<string, string>>;
  readonly majorFont: string;
  readonly minorFont: string;
}

export const ACCENTS = ["accent1", "accent2", "accent3", "accent4", "accent5", "accent6"];
const SLOTS = ["lt1", "dk1", "lt2", "dk2", ...ACCENTS, "hlink", "folHlink"];

/**
 * Colours in the order of `SLOTS`, and fonts that both Windows and macOS have. All digits of these fonts have the same
 * height, unlike those of Georgia. All themes are light: the deck's own colours keep their lightness under a new theme,
 * so its dark text could not be read on a dark one.
 */
// biome-ignore format: a table
const TABLE: readonly (readonly [id: string, zh: string, en: string, colors: string, majorFont: string, minorFont: string])[] = [
  ["clear", "晴空", "Clear Sky", "FFFFFF 1B2433 EEF3FB 14284B 1F6FEB 12A5C6 F2A31B 2FA36B 7A5AF0 E5534B 1F6FEB 7A5AF0", "Arial", "Arial"],
  ["graphite", "石墨", "Graphite", "FFFFFF 1D1F23 F0F1F3 3A3F47 39424E E8622C 7C8796 B4BBC5 2F6F8F D9A441 2F6F8F 7C8796", "Arial", "Arial"],
  ["jade", "青玉", "Jade", "FBFDFB 172B24 E6F2EC 164A3B 13866A 6DB33F D8A531 2B8CA8 C9683A 62786F 13866A 62786F", "Trebuchet MS", "Arial"],
  ["vermilion", "朱砂", "Vermilion", "FFFDFA 2A1C1A F8EDE6 6E1B16 C0322B D9952F 8A2A3C 3F5569 E0734F 8D7B6B B02A24 8D7B6B", "Arial", "Arial"],
  ["coast", "海岸", "Coast", "F6FBFD 12293A E0F0F6 0C4460 0B7BA5 F07B5A 2DB5AE F2BE4B 3D5A98 8AA4B3 0B7BA5 3D5A98", "Tahoma", "Tahoma"],
  ["iris", "鸢尾", "Iris", "FDFCFF 221C36 F0ECFB 35266E 6448D6 D6519B 3C8CE7 F0A23B 22AFA0 8E88A8 6448D6 B23F80", "Trebuchet MS", "Trebuchet MS"],
  ["linen", "亚麻", "Linen", "FAF6EE 2E2820 EFE7D6 54432F A35A32 6E7F4E C99A3E 4F7280 8B5E66 998C78 93502C 6E7F4E", "Times New Roman", "Arial"],
  ["rose", "蔷薇", "Rose", "FFF9F9 33202A FBE9EC 6B2740 C2416C E8917A 8A5A9E 5E9C94 DDB05A 9A8189 B23660 8A5A9E", "Trebuchet MS", "Arial"],
  ["amber", "琥珀", "Amber", "FFFEFB 2B2418 FBF1DC 5E4210 C97A0C 2F7F86 D1542E 7C9440 6A5A96 9C917C 9A5B00 2F7F86", "Trebuchet MS", "Trebuchet MS"],
  ["night", "极夜", "Night", "FFFFFF 10141F DCE3F0 1D2536 1C9CEB 14A38B 8B6CF0 E2A13A E0607E 7E8BA6 1677B8 8B6CF0", "Arial", "Arial"],
  ["paper", "素白", "Paper", "FFFFFF 161616 F1F1EF 3A3A3A D93A26 161616 8A8A86 C9A24B 3F6C8F B9B9B4 B92E1D 8A8A86", "Arial", "Arial"],
  ["ink", "墨蓝", "Ink", "FFFFFF 141C2B EDF0F5 16294D 24407A B98E3C 4F7CAC 8A3B46 4E8578 8993A4 24407A 8A3B46", "Arial", "Arial"],
];

export const DECK_THEMES: readonly DeckTheme[] = TABLE.map(([id, zh, en, list, majorFont, minorFont]) => {
  const values = list.split(" ");
  const colors = Object.fromEntries(SLOTS.map((slot, index) => [slot, `#${values[index]}`]));
  return { id, name: [zh, en], colors, majorFont, minorFont };
});
