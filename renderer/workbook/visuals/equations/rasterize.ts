/** MathML as a picture. */

export const EQUATION_FONT = {
  family: '"Cambria Math", "STIX Two Math", "Latin Modern Math", serif',
  size: 24,
} as const;
const PADDING = 6;
const SCALE = 3;

export async function rasterizeMathml(mathml: string, width: number, height: number): Promise<string> {
  const math = mathml.replace(/<math(?=[\s>])/g, '<math xmlns="http://www.w3.org/1998/Math/MathML"');
  const font = `font-family:${EQUATION_FONT.family.replaceAll('"', "'")};font-size:${EQUATION_FONT.size}px`;
  const markup =
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width * SCALE}" height="${height * SCALE}" viewBox="0 0 ${width} ${height}">` +
    `<foreignObject width="${width}" height="${height}"><div xmlns="http://www.w3.org/1999/xhtml" ` +
    `style="${font};color:#000;display:inline-block;padding:${PADDING}px">${math}</div></foreignObject></svg>`;
  const image = new Image();
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(markup)}`;
  await image.decode().catch(() => {
    throw new Error("equation rasterization failed");
  });
  const canvas = Object.assign(document.createElement("canvas"), { width: width * SCALE, height: height * SCALE });
  const context = canvas.getContext("2d");
  if (!context) throw new Error("canvas 2d context unavailable");
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL("image/png");
}

/** The room that the equation takes, laid out out of sight. */
export function measureMathml(mathml: string): { readonly width: number; readonly height: number } {
  const holder = document.createElement("div");
  holder.style.cssText = `position:fixed;visibility:hidden;display:inline-block;padding:${PADDING}px;font-family:${EQUATION_FONT.family};font-size:${EQUATION_FONT.size}px`;
  holder.innerHTML = mathml;
  document.body.append(holder);
  const { width, height } = holder.getBoundingClientRect();
  holder.remove();
  return { width: Math.ceil(width) + 2, height: Math.ceil(height) + 2 };
}
