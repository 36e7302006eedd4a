/** Only those who open the dialog load it. */
export const loadFormatCellsDialog = async () => (await import("./format-cells-dialog.tsx")).FormatCellsDialog;
