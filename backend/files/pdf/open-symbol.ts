/** Recognises the signs of the font OpenSymbol by their outlines. */
import { crc32 } from "node:zlib";

/** Each sign with the checksums of its outlines. */
const SIGNS = `
!r5f5k0 ∀a3uw6q #9226m6 ∃rtk6zc %257z25 &1da3kv0 ∋9cdxth (1dpa2fy )ltvmiy 01iu6xl3 1t2uyvm 2jtxd5s 311590su 4z887ee
51i1op2k 610d6bl1 71f3ix5l 81toaad3 9gbpczv ≅1qlbplu Α1sjks8q Β1gsh53s Χ1cx9sjj Δ1bxb5nl Ε11cnwh9 Φ12a8sc2 Γ1rsvaz9
Ηeakwef Ιd8z3dl Π1f26m1q Θl0wao1 Ρ101rt43 Σxthtbs Τp2g0b Υr0gm6c ς1ogw781 Ωxg0rga Ξ16k5are Ψ1ez34iy ‾pg72p4 αqj12nm
βvz7la0 χt06l5o δzhnwby εxb1ggn φ1eih6oh γooh8uy η3qgue ι5zaem7 π13h7e9y θ4qvnwx ρul5bsg σ1v87n8u τ9bxj1p υ3vnbcz
ϖhm6orv ω19tn2l6 ξwdy1n0 ψ7s4ae5 •1xdhdoa •ctbbvi •12ovzic ∗1913kjt +i3rk3l ,1go6wlc −13sgi1u .ng7tcc /nxzy1b :1vrbwoh
;ssjn19 <1bneksd =tw8b9y >1dmbt2i ?xj1l2q ϑ1k1kj6e Κ1yvxw1q Λwgj862 Μ5p530d Ν15e8999 Ο6rvfr1 Ζqcfqqo [fyylc3 ∴70gfyi
]10wo8cj ⊥9ck072 _16vc555 ϕ1om1818 κ6blfff λyxwbg0 μt1mqo0 ν1dpyvnn ο12xxizh ζ1ml8f4o {9yhonp |1qo127h }e8vgr2 ∼tf0va4
€1kzae0d ϒ4h3h6e ′w3jmp8 ≤1t0hiuq ⁄2wjuqu ∞10su60y ƒuaqitc ♣1txn36r ♦15zmubv ♥18o7nv8 ♠1r9h4fm ↔11i64q9 ←17k8y83
←dmpypx ←1xd0cfv ←1x7gloi ←12x1gwp ↑1y4bzxl ↑3m9o1w ↑ni5moq ↑mwrpfo ↑104s8p0 →ykf2jc →1u0pimf →zruckl →183fnqu
→102t5dk ↓9nxxn3 ↓1yt944w ↓ltx771 ↓lcog0e ↓veu03p °offc31 ±hpdb66 ″1n4l49i ≥1indqfg ×1rdqso7 ∝ss8otr ∂1hhe1sv ÷ybmk7t
≠xphlcl ≡qh6qrq ≈1gkfl4n …1k9kzys ⏐smj45n ⎯1rqfue5 ↵evblg3 ℵ1277u3z ℑ1ltiyxy ℜ1bmc55c ℘95bmyj ⊗1aihkdw ⊕h7dcpc ∅36o5kf
∩152xyr4 ∪1pzcy5b ⊃167wf8m ⊇12688c1 ⊄1ucbjyc ⊂1fs4kyl ⊆1mm91gl ∈n6i8zc ∉cx97yt ∠nd31ue ∇161x2pi ®1p5b3o7 ®ri3ojr
©17pxmp ©6dknt5 ™14efbrj ∏18mh375 √or4ta3 ⋅1x797nh ¬1jwm6k2 ∧1v6vy5y ∨15mzkk7 ⇔it3qwb ⇐1vwgzx1 ⇑1ewdszn ⇒1g2jbup
⇓u3o6re ◊12crwtz 〈9d1djs ∑1efb4jz ⎛1xace2e ⎜1aj7lho ⎝15g6y8k ⎡43orvg ⎢1v3a4g ⎣1x539zw ⎧pk612i ⎨1idb0f7 ⎩sgvzed ⎪5kd72m
〉100a5s2 ∫1o502qi ⌠1qfay48 ⎮mv44ou ⌡cw7uv7 ⎞1lvl4qa ⎟1hxa01m ⎠1dtr2ld ⎤1pb3cko ⎥9q516s ⎦zddd0d ⎫1xhq6ef ⎬yss130
⎭1hj81rs ✎1ayg5e8 ✎p532cz ✂7hss84 ✂v1nong ☎1ms3t8l ✍3e11g5 ✍1m1klfn ✍1oyny2t ✈wqz26j ✈4qqrtk ☼8yekzo ❄18gcfrd ❄1tjy68c
✝1gtc0no ✝1jzp82s ✝g6x0th ✞ingn09 ✠1ft5ijq ✡1uoecj6 ✡1koi888 ◻1e8x727 ◻1h85b8 ❑ii3db8 ❑urgx6t ❒wpsaqc ❒58meqk ⬧1cco8s4
⧫434rcs ◆r4k7c2 ◆agz5zy ◆q5fc6a ◆15c4xj ◆1mlju7t ❖1t2y04s ❖e9vim5 ⬥1f92ks1 ⌧ma001k ⓪msta6s ①iuzfdr ②1dfcabs ③y6v24o
④1q94qe0 ⑤12trqjm ⑥1y4pwo0 ⑦16cnbqj ⑧osbgvt ⑨1s3qken ❺18i45dg ❺1sbl23l ❻1buk48x ❻ii0tcf ❼1rnj8wc ❼1sdvidr ❽oqfc5m
❽3chc46 ❾1a74m21 ❾psts1k ❿11omu07 ❿lbv4mu ❧1lq5lhc ❧18panc0 ❧xbl28b ❧cymdf5 ❧l9kl97 ✉18p4msg ✉1ygzr2w 💾12tas02
☺14eja3l 😐1ojafg9 ☹z1fe9j ☠wr99x2 ☸pokcy9 ●1uh3yvw ●r8j1ke ●v2fimz ●owr9zv ❍11c1wxr ❍17p6ze0 ■1a1wsct ■1724sjw ■q6axvd
■1cqmzjh □pwth3y □cc1fg6 ❀1sjg8pm ✿8e228t ✿cvg0u3 ❝ri8x3s ❞1g59ep5 ⑩1js6s6k ⓿1tr1cku ❶wy7cck ❶v7u0ym ❷1f0nrx0 ❷sznue0
❸16i5jge ❸pl7xyt ❹1umpm7b ❹gb5rxq ·n51q3k ▪1uwj4r0 ▪1oc82d3 ○7knbox ○wxwyfo ○14qzox5 ○jg9b6g ○1p6bsu4 ✦14h759o ✦ju88f6
★1d2ety4 ✶1osafj6 ✴m4tmee ✴18glops ✹13ppoho ✹1hvgx5o ✵rnpl60 ✵19q2olb ⌖1lg6dm7 ⌖kdfn0e ✧1g96she ⌑13gzzcp ❓nufr6v
✪y7l8l9 ✰15lg536 ✰1ykbbmx ↲1gkynub ↲7jcy4s ↲h3o0xx ↳7zwjaw ↳13k1tnw ↰4nh90y ↰leahnh ↱mj464h ↱l1fip2 ◄14sji5r ➢xq428x
➢e5xflj ▲173q9tt ▲1458ng8 ▲5v64gt ▼14312i1 ▼116tgcy ▼1pvng9 ↖90fsd3 ↖aumdvt ↖1876kh7 ↗1vaie7v ↗8rhopo ↗g30znq ↙9lyw25
↙1l0orfb ↙lbt7wc ↘cqnl3e ↘pt6etu ↘rnf0xh ⬅16ukiil ➔18tv6ut ➔1bptui2 ⬆ypo0az ⬇1bh3mxg ⇦qxot7b ⇨1rbr6d7 ⇧jw16fr ⇩15ej1y8
⬄1umqq11 ⇳1tznp7h ⬁8mw6d2 ⬀12rnaok ⬃1pnqmab ⬂5w4cfc ▭ud99us ▫1sxzvd0 ✗x2iy5h ✗1ezn07l ✓h18sox ✓160skna ☒w8k2pf ☑x0h0ce
📞oodpqd 📞vmu8xs ☜cf9o03 ☞gzuiga 👈1sq4eha 👉1xrl7im ☝1dtx57o ☝t5qs ☟1gyyj3j ☟1kx1431 👆ye0oij 👆1hl2bum 👇wvohao 👇3dhdqf
▣1pryfnc ▣c3flhu ◈xlh2t6 ◈8teev6 ◖7q224j ◗1w5sz15 ✚1smouac ␣atz9m2 △1ek3uq2 ▽1tzazlo ◀14bbyfr ◀1s2ti6c ▶bwlcdv
▶1do9qpm ◁i3p60u ▷1aj5qqj ◂83w4ki ▸45guer ▁18wzjh7 ❐b9d79p ❐11oo4rt ⏪1mixz97 ⏩1mp3sqz ⏮1wqz3pm ▞7hdjlf ╱l1vd2t
⏭1rxljpd ⏸1fqdsot 🎵69cfz0 💻139w464 📁14o0vne ✔1aj0k49 ✘1s7kw8s ✙t944qq ✢1e050cn ✣b7umny ✤1iwhj4d ✥1poxjcn ✱gva6ei
✳xbd64i ✷1pq9i7n ✸1emj2a5 ❙npep5g ❬1icyc23 ❮185l8jy ❯147h83o ✛1crh0bh ✜1jk7lxb ✫11qxwz2 ✬avticw ✭86flrg ✮3ijoji
✯rixgsi ❏8pu2fh ➀1a1av9z ➁1y2xli ➂1ptyv5q ➃bwv92n ➄18gmhdc ➅1qisvw5 ➆wayzl3 ➇1gcl1bp ➈14hkw5z ➉8byhg0 ➘gz86s9 ➚5rwuxo
➲16ls3nh ➸1nowmow`;

const BY_OUTLINE: ReadonlyMap<string, string> = new Map(
  Array.from(SIGNS.matchAll(/(\S)([a-z0-9]+)/gu), ([, sign = "", sum = ""]) => [sum, sign]),
);

/** The sign with an outline, which is a list of drawing commands with their positions in em. */
export function openSymbolSign(outline: Iterable<number>): string | undefined {
  return BY_OUTLINE.get(crc32(Float32Array.from(outline, halfPrecise)).toString(36));
}

/** Rounds as the PDF reader does where Node.js has arrays of half-precision numbers. */
function halfPrecise(value: number): number {
  if (value === 0) return 0;
  const step = 2 ** (Math.floor(Math.log2(Math.abs(value))) - 10);
  const [steps, below] = [value / step, Math.floor(value / step)];
  return step * (steps - below === 0.5 ? below + (below & 1) : Math.round(steps));
}
