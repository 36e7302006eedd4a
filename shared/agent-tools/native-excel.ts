/** The tools of agents that work in the Excel application itself, by the names in their replies. */
export const OFFICE_EXCEL_NATIVE_READ_TOOLS = [
  "excel_inspect",
  "excel_read_ranges",
  "excel_search",
  "excel_extract_chart_artifact",
] as const;

export const OFFICE_EXCEL_NATIVE_MUTATION_TOOLS = [
  "excel_write_ranges",
  "excel_copy_range",
  "excel_clear_range",
  "excel_modify_structure",
  "excel_resize_range",
  "excel_modify_object",
  "excel_insert_placeholder",
  "excel_remove_placeholder",
  "excel_remove_all_placeholders",
] as const;

export const OFFICE_EXCEL_NATIVE_TOOLS = [
  ...OFFICE_EXCEL_NATIVE_READ_TOOLS,
  ...OFFICE_EXCEL_NATIVE_MUTATION_TOOLS,
] as const;
