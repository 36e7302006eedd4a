import { defaultTheme, type Theme } from "@univerjs/themes";

/** What the grid draws on its canvases. Its menus and tabs take the page's tokens: see `grid.css`. */
export const gridTheme: Theme = {
  ...defaultTheme,
  primary: { ...defaultTheme.primary, 500: "#1476FF", 600: "#1476FF", 700: "#0B62DB" },
};
