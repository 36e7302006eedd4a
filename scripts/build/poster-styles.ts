/** The same picture, a mountain at sunrise, in each style for posters, so that people only compare the styles. */

const SIDE = 160;

function picture(content: string): string {
  // There are two pixels per unit, for high-resolution displays.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${2 * SIDE}" height="${2 * SIDE}" viewBox="0 0 ${SIDE} ${SIDE}">${content}</svg>`;
}

function sky(...colors: readonly string[]): string {
  const stops = colors.map((color, at) => `<stop offset="${at / (colors.length - 1)}" stop-color="${color}"/>`);
  return `<linearGradient id="sky" x2="0" y2="1">${stops.join("")}</linearGradient><rect width="${SIDE}" height="${SIDE}" fill="url(#sky)"/>`;
}

function glow(id: string, color: string, opacity = 1): string {
  return `<radialGradient id="${id}"><stop stop-color="${color}" stop-opacity="${opacity}"/><stop offset="1" stop-color="${color}" stop-opacity="0"/></radialGradient>`;
}

/** The outline of hills across the whole width. It is the sum of waves with decreasing lengths. */
function hills(height: number, roughness: number, phase: number): string {
  const heightAt = (x: number) =>
    [1, 2.3, 5.1, 11.7].reduce((sum, pitch) => sum + Math.sin((x / SIDE) * pitch * 5 + phase * pitch) / pitch, 0);
  const points = Array.from(
    { length: SIDE / 2 + 1 },
    (_, at) => `${2 * at} ${(height - roughness * heightAt(2 * at)).toFixed(1)}`,
  );
  return `M0 ${SIDE}L${points.join(" ")}V${SIDE}z`;
}

const MINIMAL = `<rect width="160" height="160" fill="#F5F6F8"/><circle cx="106" cy="62" r="26" fill="#E5482D"/>
<path d="M20 122 76 50l56 72z" fill="#14213D"/><path d="M20 136h56M20 142h34" stroke="#14213D" stroke-width="2"/>`;

const SWIRL = "a9 9 0 1 1 9 9M-6 9h42a6 6 0 0 0 0-12";
const cloud = (x: number, y: number, size: number) =>
  `<path transform="translate(${x} ${y}) scale(${size})" d="M0 0${SWIRL}"/>`;
const scales = [0, 1, 2].flatMap((row) =>
  Array.from({ length: 7 }, (_, at) =>
    [15, 10, 5].map(
      (radius) =>
        `<circle cx="${at * 30 - (row % 2) * 15}" cy="${146 + row * 9}" r="${radius}" fill="#12474F" stroke="#F0C36A" stroke-width="1.4"/>`,
    ),
  ),
);
const CHINESE = `${sky("#B3202A", "#8F1420")}<circle cx="80" cy="58" r="35" fill="#F0C36A"/><circle cx="80" cy="58" r="40" fill="none" stroke="#F0C36A"/>
<g stroke="#F0C36A" stroke-width="1.6" stroke-linejoin="round"><path d="M-8 146 34 78l14 18 32-54 34 54 14-16 40 66z" fill="#1A6B6E"/>
<path d="m6 146 29-48 13 16 32-54 34 54 13-14 27 46" fill="#12474F"/><path d="m30 146 18-16 32-50 32 50 18 16" fill="#1A6B6E"/></g>
<g fill="none" stroke="#FBE6BC" stroke-width="2.4" stroke-linecap="round">${cloud(16, 46, 0.9)}${cloud(112, 86, 0.9)}</g>${scales.flat(2).join("")}`;

const TECH = `${sky("#070B24", "#1B1150", "#5B1E86")}${glow("halo", "#FF5BD1", 0.75)}<linearGradient id="sun" x2="0" y2="1"><stop stop-color="#FFE27A"/><stop offset="1" stop-color="#FF3F9E"/></linearGradient>
<circle cx="80" cy="74" r="66" fill="url(#halo)"/><circle cx="80" cy="70" r="32" fill="url(#sun)"/><path d="M48.6 76h62.8l-.4 2H49zM51.2 84h57.6l-1.4 3H52.6zM56.8 92h46.4l-5 4H61.8z" fill="#4A1A7C"/>
<g stroke="#36E2FF" stroke-width="1.1" stroke-linejoin="round"><path d="M-4 112 26 76l18 20 26-34 30 38 20-22 46 34z" fill="#0B0F33"/><path d="m26 76-4 36M26 76l14 36M44 96l-4 16M70 62l-14 50M70 62l4 50M70 62l26 50M100 100l-4 12M120 78l-8 34M120 78l16 34" opacity=".75"/></g>
<path d="M0 112h160v48H0z" fill="#0A0D2C"/><g stroke="#FF5BD1" stroke-width="1"><path d="M0 112h160M0 118h160M0 126h160M0 137h160M0 151h160"/>${[-120, -70, -32, 0, 32, 70, 120].map((x) => `<path d="M${80 + x / 2.6} 112 ${80 + x * 1.5} 160"/>`).join("")}</g>
<g fill="#fff"><circle cx="18" cy="20" r="1"/><circle cx="42" cy="38" r=".8"/><circle cx="128" cy="16" r="1.1"/><circle cx="146" cy="48" r=".8"/><circle cx="96" cy="14" r=".7"/></g>`;

const tree = (x: number, y: number, size: number, color: string) =>
  `<path transform="translate(${x} ${y}) scale(${size})" d="M0-26 9-10H5l7 11H2v7h-4V1h-10l7-11h-4z" fill="${color}"/>`;
const FLAT = `<rect width="160" height="160" fill="#FDE3C8"/><circle cx="108" cy="56" r="24" fill="#FF7F51"/><path d="M14 40a8 8 0 0 1 15-4 7 7 0 0 1 11 8H16zM118 92a7 7 0 0 1 13-3 6 6 0 0 1 10 7h-23z" fill="#fff"/>
<path d="M-12 130 62 44l74 86z" fill="#3D6B8E"/><path d="m62 44 20 25-9 5-8-6-9 7-10-8z" fill="#fff"/><path d="m62 130 60-60 60 60z" fill="#5B8DB0"/><path d="M0 112q44-18 88 0t84-4v52H0z" fill="#2A9D8F"/><path d="M0 134q50-20 92-4t74-8v38H0z" fill="#1D6F6B"/>
${tree(26, 122, 1, "#14514F")}${tree(44, 128, 0.75, "#14514F")}${tree(130, 118, 0.9, "#14514F")}`;

const PHOTO = `${sky("#2C4A73", "#8FA3BE", "#F6C79A", "#FBE3C3")}${glow("halo", "#FFF4D8")}<filter id="mist" x="-20%" width="140%" y="-20%" height="140%"><feGaussianBlur stdDeviation="3"/></filter><filter id="far" x="-10%" width="120%"><feGaussianBlur stdDeviation=".6"/></filter>
<circle cx="104" cy="84" r="56" fill="url(#halo)"/><circle cx="104" cy="84" r="7" fill="#FFFDF4"/><g filter="url(#far)"><path d="${hills(84, 9, 1.2)}" fill="#A9A7B4"/><path d="${hills(96, 11, 3.4)}" fill="#7D8499"/></g>
<path d="M-10 92h180v14H-10z" fill="#FCE6CF" opacity=".55" filter="url(#mist)"/><path d="${hills(110, 9, 5.3)}" fill="#4B5872"/><path d="M-10 112h180v12H-10z" fill="#F3D9C4" opacity=".35" filter="url(#mist)"/><path d="${hills(128, 7, 0.4)}" fill="#27334A"/><path d="${hills(146, 5, 2.2)}" fill="#111926"/>`;

/** A shape in watercolour, whose edge is slightly blurred and darker. */
const wash = (shape: string, color: string) =>
  `<path d="${shape}" fill="${color}" fill-opacity=".42" stroke="${color}" stroke-opacity=".5" stroke-width="1.2"/>`;
const WATERCOLOUR = `<rect width="160" height="160" fill="#FDFBF5"/><filter id="wet" x="-10%" y="-10%" width="120%" height="120%"><feTurbulence type="fractalNoise" baseFrequency=".035" numOctaves="4" seed="8"/><feDisplacementMap in="SourceGraphic" scale="13" xChannelSelector="R" yChannelSelector="G"/></filter>
${glow("blush", "#F7B7A3", 0.7)}<circle cx="96" cy="60" r="56" fill="url(#blush)"/><g filter="url(#wet)">${wash("M92 30a24 24 0 1 1-1 0z", "#EE6C4D")}${wash("M8 122 48 64l18 22 22-34 28 42 16-16 30 44z", "#5E8FB8")}${wash("M4 130 44 92l30 22 26-22 54 38q-74 14-150 0z", "#3F7C85")}${wash("M18 142q54-16 126 0-64 12-126 0z", "#8DB580")}</g>
<g fill="#5E8FB8" opacity=".35"><circle cx="26" cy="34" r="2.4"/><circle cx="36" cy="26" r="1.3"/><circle cx="140" cy="44" r="1.8"/></g><path d="M112 30q4-5 8 0 4-5 8 0M128 42q3-4 6 0 3-4 6 0" fill="none" stroke="#3B4A5A" stroke-width="1.2" stroke-linecap="round"/>`;

const rays = Array.from({ length: 12 }, (_, at) => `<path transform="rotate(${at * 30} 80 74)" d="M80 74 62-60h36z"/>`);
const CARTOON = `<rect width="160" height="160" fill="#59C3F0"/><g fill="#7FD3F6">${rays.join("")}</g><g stroke="#23233B" stroke-width="4" stroke-linejoin="round" stroke-linecap="round"><circle cx="114" cy="50" r="25" fill="#FFD23F"/>
<path d="M16 134q28-74 48-84 8-4 15 0 22 12 49 84z" fill="#8E6FD8"/><path d="M45 76q12-22 20-26 7-3 13 0 10 6 20 26-8 9-16 1-7 9-15 0-8 9-22-1z" fill="#fff"/><path d="M-6 166v-32q16-14 32-3 14-13 30-1 16-13 32 0 16-12 32 1 16-9 46 4v31z" fill="#5FCB71"/></g>
<g fill="#23233B"><ellipse cx="58" cy="98" rx="4" ry="5.5"/><ellipse cx="86" cy="98" rx="4" ry="5.5"/></g><path d="M64 106q8 9 16 0" fill="none" stroke="#23233B" stroke-width="3.4" stroke-linecap="round"/><g fill="#FF8FA3"><ellipse cx="49" cy="107" rx="5" ry="3"/><ellipse cx="95" cy="107" rx="5" ry="3"/></g>`;

const CELLS = 20;
const CELL = SIDE / CELLS;
const PEAKS = [
  { x: 7, top: 4 },
  { x: 16, top: 9 },
];
const TREES = [2, 4, 13, 17];

function pixelAt(x: number, y: number): string {
  if (y >= 18) return "#124A48";
  if (y >= 16 || TREES.some((at) => Math.abs(x - at) <= y - 14)) return "#1F6F5C";
  for (const { x: middle, top } of PEAKS) {
    const depth = y - top - Math.abs(x - middle);
    if (depth < 0) continue;
    if (y - top < 3 + ((x + 1) % 2)) return x > middle ? "#C9C4EE" : "#FFFFFF";
    return x > middle ? "#3D2C6B" : "#5E459A";
  }
  if ((x - 13.5) ** 2 + (y - 6.5) ** 2 < 12) return "#FFD36E";
  const band = Math.min(3, Math.floor((y + ((x + y) % 2)) / 4));
  return ["#34449B", "#6A4BA8", "#C25A9A", "#F58A6E"][band] ?? "";
}

const PIXEL_ART = Array.from({ length: CELLS ** 2 }, (_, at) => {
  const [x, y] = [at % CELLS, Math.floor(at / CELLS)];
  return `<path d="M${x * CELL} ${y * CELL}h${CELL}v${CELL}h-${CELL}z" fill="${pixelAt(x, y)}"/>`;
}).join("");

/** The strips of the picture, which show the same mountain in different lights. */
const STRIPS = [
  ["#F5F6F8", "#E5482D", "#14213D"],
  ["#B3202A", "#F0C36A", "#12474F"],
  ["#2A2F7C", "#FFD36E", "#5E459A"],
  ["#FDE3C8", "#FF7F51", "#2A9D8F"],
] as const;
const ANY = STRIPS.map(
  ([ground, sun, mountain], at) =>
    `<clipPath id="strip${at}"><path d="M${at * 40} 0h40v160h-40z"/></clipPath><g clip-path="url(#strip${at})"><rect width="160" height="160" fill="${ground}"/><circle cx="98" cy="58" r="30" fill="${sun}"/><path d="M-10 132 66 48l34 42 16-16 54 58v40H-10z" fill="${mountain}"/></g>`,
).join("");

export const POSTER_STYLES: Readonly<Record<string, string>> = {
  auto: picture(ANY),
  "cartoon-style": picture(CARTOON),
  "flat-illustration": picture(FLAT),
  "futuristic-tech": picture(TECH),
  "guochao-chinese-style": picture(CHINESE),
  "minimalist-business": picture(MINIMAL),
  "pixel-art": picture(PIXEL_ART),
  "realistic-photography": picture(PHOTO),
  "watercolor-handdrawn": picture(WATERCOLOUR),
};
