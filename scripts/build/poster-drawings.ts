/** Small posters for the gallery, one for each template. */
const [WIDTH, HEIGHT] = [180, 240];
const FONT = "'PingFang SC','Microsoft YaHei','Noto Sans SC','Noto Sans CJK SC',sans-serif";

interface Poster {
  readonly ground: string;
  readonly ink: string;
  readonly title: string;
  /** The position of the title's end, measured from the top. */
  readonly top: number;
  readonly drawing: string;
}

function draw({ ground, ink, title, top, drawing }: Poster): string {
  const lines = [0, 1, 2].map(
    (line) =>
      `<rect x="20" y="${top + 18 + line * 12}" width="${[96, 74, 84][line]}" height="5" rx="2.5" opacity=".55"/>`,
  );
  const words = `<text x="20" y="${top}" font-family="${FONT}" font-size="30" font-weight="700">${title}</text>`;
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH}" height="${HEIGHT}" viewBox="0 0 ${WIDTH} ${HEIGHT}"><rect width="${WIDTH}" height="${HEIGHT}" fill="${ground}"/>${drawing}<g fill="${ink}">${words}${lines.join("")}</g></svg>`;
}

const POSTERS: Readonly<Record<string, Poster>> = {
  hiring: {
    ground: "#1D4ED8",
    ink: "#FFFFFF",
    title: "加入我们",
    top: 52,
    drawing:
      '<g fill="#FFD166"><circle cx="128" cy="150" r="20"/><path d="M92 240a36 44 0 0 1 72 0z"/></g><g fill="#fff" opacity=".9"><circle cx="66" cy="176" r="16"/><path d="M36 240a30 34 0 0 1 60 0z"/></g>',
  },
  event: {
    ground: "#7A1FA2",
    ink: "#FFF4D6",
    title: "年度盛典",
    top: 176,
    drawing:
      '<path d="M0 0h70L36 150zM180 0h-70l34 150z" fill="#fff" opacity=".14"/><g fill="#FFC93C"><circle cx="90" cy="78" r="34"/></g><g fill="#FF7AA2"><circle cx="34" cy="42" r="6"/><circle cx="150" cy="112" r="7"/></g><g fill="#7CE0D6"><circle cx="148" cy="34" r="5"/><circle cx="30" cy="116" r="5"/></g>',
  },
  launch: {
    ground: "#FBE7D3",
    ink: "#3A2418",
    title: "新品上市",
    top: 50,
    drawing:
      '<circle cx="96" cy="164" r="58" fill="#F4A259"/><path d="M66 132h54v44a27 27 0 0 1-54 0z" fill="#3A2418"/><path d="M120 142h10a12 12 0 0 1 0 24h-10" fill="none" stroke="#3A2418" stroke-width="7"/>',
  },
  lecture: {
    ground: "#0F766E",
    ink: "#FFFFFF",
    title: "公开讲座",
    top: 172,
    drawing:
      '<rect x="20" y="28" width="140" height="92" rx="6" fill="#ECFDF5"/><path d="M36 100V78M58 100V62M80 100V70M102 100V48" stroke="#F59E0B" stroke-width="12"/><path d="M122 56h24M122 68h24M122 80h16" stroke="#0F766E" stroke-width="4"/>',
  },
  festival: {
    ground: "#14213D",
    ink: "#FCE8B2",
    title: "月满人圆",
    top: 178,
    drawing:
      '<circle cx="118" cy="72" r="42" fill="#FCE8B2"/><path d="M0 128q24-18 48 0t48 0 48 0 48 0v14H0z" fill="#FCE8B2" opacity=".18"/><path d="M22 0v34" stroke="#E63946" stroke-width="2"/><ellipse cx="22" cy="46" rx="12" ry="14" fill="#E63946"/>',
  },
  notice: {
    ground: "#E9F7EF",
    ink: "#14532D",
    title: "随手关灯",
    top: 176,
    drawing:
      '<path d="M90 26a36 36 0 0 0-20 66v14h40V92a36 36 0 0 0-20-66z" fill="#FACC15"/><path d="M74 114h32M78 124h24" stroke="#14532D" stroke-width="6" stroke-linecap="round"/>',
  },
};

export const POSTER_TEMPLATES = Object.entries(POSTERS).map(([id, poster]) => [id, draw(poster)] as const);
