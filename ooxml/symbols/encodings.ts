/** The characters that symbol fonts display for the codes of letters and digits. */

const FIRST_CODE = 0x20;
const CODES_IN_LINE = 16;

/**
 * The signs of each font for the codes from 0x20 on, 16 to a line. Signs that Unicode or most fonts don't have are
 * replaced by similar ones. Unused codes are blank.
 */
const CHARTS = {
  symbol: `
 !∀#∃%&∋()∗+,−./
0123456789:;<=>?
≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟ
ΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_
‾αβχδεφγηιϕκλμνο
πθρστυϖωξψζ{|}∼


€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓
°±″≥×∝∂•÷≠≡≈…⏐⎯↵
ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉
∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓
◊\u2329®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪
 \u232a∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭`,
  wingdings: `
 ✎✂✁👓🔔📖🕯☎✆✉✉📪📫📬📭
📁📂📄📄📄🗄⌛⌨🖱🖲💻💽💾💾✇✍
✍✌👌👍👎☜☞☝☟✋☺😐☹💣☠⚐
⚑✈☼💧❄✝✞✙✠✡☪☯🕉☸♈♉
♊♋♌♍♎♏♐♑♒♓&&●❍■□
◻❑❒⬧⧫◆❖⬥⌧⍓⌘❀✿❝❞
⓪①②③④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹
❺❻❼❽❾❿❧❧❧❧❧❧❧❧·•
▪○○○◉◎○▪◻✦✦★✶✴✹✵
⌖⌖✧⌑❓✪✰🕐🕑🕒🕓🕔🕕🕖🕗🕘
🕙🕚🕛↲↳↰↱↰↱↲↳❧❧❧❧❧
❧❧❧❧❧⌫⌦◄➢▲▼←→↑↓←
→↑↓↖↗↙↘⬅➔⬆⬇↖↗↙↘⇦
⇨⇧⇩⬄⇳⬁⬀⬃⬂▭▫✗✓☒☑`,
  wingdings2: `
 ✒✒🖌✎✄✀☎📞📄📄📄📝📝📝📄
📄📄📋🗑▭🖥🖨📠💿📼🖱🖱👍👎☜☞
☜☞👈👉👈👉☝☟☝☟👆👇👆👇✋✗
✓☒☑☒☒⊗⊗⊘⊘&&&&‽‽‽
‽❧❧❧❧❧❧❧❧⓪①②③④⑤⑥
⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿
☉○☽☾•✝✝🕜🕝🕞🕟🕠🕡🕢🕣🕤
🕥🕦🕧❧❧·•●●○○○○⊙◉▪
▪■■□□□□□▣▣▣▣▣◆◆◇
◇◈◈◈◈◈◆◆◊◊◖◗◓◒■◆
⬟⬟⬣⬢⬣⬣✚✚✚✚✚✚✚✕✕✕
✕✕✕✕✱✱✱✱✱✱✱✱✱✱✱✱
✱✱✱✱✱✦✦✦✦★★✶✶✴✴✹
✹✦✦✯✶✹✦✦※⁂     `,
  wingdings3: `
 ←→↑↓↖↗↙↘⇤⇥↑↓↖↘↑
↓↔↕←→↑↓↯↲↳↰↱↰↱↲↳
↵↳↵↳⇆⇅↹↕⇇⇉⇈⇊↺↺↺↺
↻↺⎋⌤⌃⌥␣␣⇪⇪⇦⇨⇦⇨⇦⇨
⇦⇨⇦⇨⇦⇨←→↑↓↖↗↙↘↔↕
▲▼△▽◀▶◁▷◣◢◤◥◂▸▴
▾▲▼◀▶◀▶▲▼←→↑↓←→↑
↓←→↑↓←→↑↓←→↑↓←→↑
↓←→↑↓←→←→←→←▮▮▮▮
→←→←→←→↑↓←→↑↓←→↑
↓←→↑↓←→↑↓←→←→←→←
→←→↑↓↖↗↙↘←→↑↓↖↗↙
↘←→↑↓↖↗↙↘←→↑↓←→↑
↓              `,
  webdings: `
 🕷🕸🚫🕶🏆🎖🖇💬💬💬💬🌶🎗▞╱
▁□❐◀▶▲▼⏪⏩⏮⏭⏸■●•🗳
🛠🏗🏘🏙🏚🏜🏭🏛🏠🏖🏝🛣🔍🏔👁👂
🏞🏕🛤🏟🛳📢📢🔊🔈❤💐💬╲💬💬💬
↺✓🚲□🛡📦🚒■🚑ⓘ🛩🛰✦🕴⬤🛥
🚔↻✕❓🚆🚇🚍⛳🚫⛔🚭💬│💬⚡
🚹🚺👦👧🚼👽🏋⛷🏂🏌🏊🏄🏍🏎🚘📈
🛢💰🏷💳👪🗡👄🗣✯📧📧✉📝📄📄📄
🕵🕰🖼🖼📋🗒🗓📖📚🗞📰🗃🗂🖼🎭🎵
🎹🎙🎧💿🎞📷🎟🎬📽📹📻📻🎚🎛📺💻
🖥🖥🖥🕹🎮📞📞📟📱📠🖨•📁💾🗜🔒
🔓🗝📥📤🕳☀🌤🌥🌦☁🌨🌧🌩🌪🌬🌫
🌜🌡🛋🛏🍽🍸🛎🛍Ⓟ♿△📌🎓•••
•✈🐿🐦🐟🐕🐈🚀🚀🚀🚀🗺🌍🌏🌎🕊`,
  zapfdingbats: `
 ✁✂✃✄☎✆✇✈✉☛☞✌✍✎✏
✐✑✒✓✔✕✖✗✘✙✚✛✜✝✞✟
✠✡✢✣✤✥✦✧★✩✪✫✬✭✮✯
✰✱✲✳✴✵✶✷✸✹✺✻✼✽✾✿
❀❁❂❃❄❅❆❇❈❉❊❋●❍■❏
❐❑❒▲▼◆❖◗❘❙❚❛❜❝❞
❨❩❪❫❬❭❮❯❰❱❲❳❴❵

 ❡❢❣❤❥❦❧♣♦♥♠①②③④
⑤⑥⑦⑧⑨⑩❶❷❸❹❺❻❼❽❾❿
➀➁➂➃➄➅➆➇➈➉➊➋➌➍➎➏
➐➑➒➓➔→↔↕➘➙➚➛➜➝➞➟
➠➡➢➣➤➥➦➧➨➩➪➫➬➭➮➯
 ➱➲➳➴➵➶➷➸➹➺➻➼➽➾`,
  marlett: `

▁□❐◀▶▲▼ ▶


 ✓✓    ■••    ●
  ✕❓`,
};

/** Other names of the fonts, without spaces, hyphens and styles. */
const ALIASES: Readonly<Record<string, keyof typeof CHARTS>> = {
  symbolmt: "symbol",
  symbolps: "symbol",
  symbolstd: "symbol",
  standardsymbolsps: "symbol",
  standardsymbolsl: "symbol",
  standardsyml: "symbol",
  itczapfdingbats: "zapfdingbats",
  zapfdingbatsitc: "zapfdingbats",
  zapfdingbatsstd: "zapfdingbats",
  dingbats: "zapfdingbats",
  monotypesorts: "zapfdingbats",
};

type Signs = ReadonlyMap<number, string>;

const ENCODINGS: ReadonlyMap<string, Signs> = new Map(
  Object.entries(CHARTS).map(([name, chart]) => [
    name,
    new Map(
      chart.split("\n").flatMap((line, row) =>
        // The chart begins with a line break.
        [...line].flatMap((sign, column): [number, string][] =>
          sign === " " ? [] : [[FIRST_CODE + (row - 1) * CODES_IN_LINE + column, sign]],
        ),
      ),
    ),
  ]),
);

/** The signs of a symbol font by their codes. Undefined for fonts whose letters are letters. */
export function signsOf(family: string): Signs | undefined {
  const name = family.toLowerCase().replace(/[^a-z0-9]|regular|bold|italic|oblique/g, "");
  return ENCODINGS.get(ALIASES[name] ?? name);
}
