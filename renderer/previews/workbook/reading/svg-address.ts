/** A drawing as an address that CSS and pictures take. */
export function svgAddress(width: number, height: number, content: string, attributes = ""): string {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" ${attributes}>${content}</svg>`;
  // Brackets and quotes would end it within CSS.
  return `data:image/svg+xml,${encodeURIComponent(svg).replace(/[()']/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`)}`;
}
