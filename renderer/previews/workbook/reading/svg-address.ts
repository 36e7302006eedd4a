/** Converts a drawing to a data URL for CSS and `img`. */
export function svgAddress(width: number, height: number, content: string, attributes = ""): string {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" ${attributes}>${content}</svg>`;
  // Brackets and quotes would end the URL in CSS.
  return `data:image/svg+xml,${encodeURIComponent(svg).replace(/[()']/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`)}`;
}
