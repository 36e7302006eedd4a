/** The colours of exported messages, in print and in Word. `paper.css` has them as variables. */
export const PAPER_COLORS = {
  link: "#0b62db",
  muted: "#4e5661",
  bar: "#cfd3d8",
  line: "#d9dce0",
  shade: "#f5f6f8",
} as const;
