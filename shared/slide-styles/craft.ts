/** Advice for good slides, which every model that works on slides receives. */
export const SLIDE_CRAFT =
  "One message a page, stated in its title. Keep one grid (margins of about 5%, titles always in one place), one font, one accent colour on a calm ground, and sizes that can be read across a room: on a canvas 960 px wide, titles of 28 to 36 px and body text of at least 16 px. At most six short points a page. Give the content its form: cards for peers, a row of steps for a process, a chart for numbers, a table for comparisons. Use only facts that you have, and leave no placeholder.";
