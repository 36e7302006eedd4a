/**
 * Radicals of Chinese characters that have code points of their own, each followed by the character that looks the
 * same. Fonts draw both with one glyph.
 */
const PAIRS = [
  // Unicode's own mapping of ⼾ gives 戶, which isn't written in China today. 㬵 is a rare character that stands for 胶.
  "⼾户㬵胶",
  "⺁厂⺂乛⺃乚⺄乙⺅亻⺆冂⺇𠘨⺈刀⺉刂⺊卜⺋㔾⺌小⺍小⺎兀⺏尣⺐尢⺑𡯂⺒巳⺓幺⺔彑⺕彐⺖忄⺗心⺘扌⺙攵⺛旡⺜日⺝月⺞歺⺟母⺠民⺡氵⺢氺⺣灬⺤爫⺥爫⺦丬⺧牛⺨犭⺩王⺪𤴔⺫目⺬示⺭礻⺮𥫗⺯糹⺰纟⺱罓⺲罒⺳㓁",
  "⺴冗⺵𦉫⺶羊⺷𦍌⺸𦍋⺹耂⺺肀⺻聿⺼肉⺽𦥑⺾艹⺿艹⻀艹⻁虎⻂衤⻃覀⻄西⻅见⻆角⻇𧢲⻈讠⻉贝⻊𧾷⻋车⻌辶⻍辶⻎辶⻏邑⻐钅⻑長⻒镸⻓长⻔门⻕𨸏⻖阝⻗雨⻘青⻙韦⻚页⻛风⻜飞⻝食⻞𩙿⻟飠⻠饣⻡𩠐⻢马⻣骨⻤鬼⻥鱼",
  "⻦鸟⻧卤⻨麦⻩黄⻪黾⻫斉⻬齐⻭歯⻮齿⻯竜⻰龙⻱龜⻲亀⻳龟",
].join("");

const CHARACTERS = new Map(Array.from(PAIRS.matchAll(/(.)(.)/gu), ([, radical, character]) => [radical, character]));

/** Replaces radicals by characters. PDFs often hold the radical where people read the character. */
export function withoutRadicals(text: string): string {
  return text.replace(/[\u2E80-\u2FD5\u3B35]/g, (radical) => CHARACTERS.get(radical) ?? radical.normalize("NFKC"));
}
