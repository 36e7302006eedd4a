/**
 * Names, notes, filters, validations, conditional formats and links. They are loaded from the file into the grid,
 * changed there, and read back by a save.
 */
export { addConditionalFormatOp } from "./conditional-formats/planned-rule.ts";
export { clearConditionalFormats, followSavedRules } from "./conditional-formats/stored-rules.ts";
export { showFileFilter, storedCriteria } from "./filters/file-filter.ts";
export { filteredTexts, setFilterCriteria } from "./filters/filter-criteria.ts";
export { showFoundRecords } from "./filters/found-records.ts";
export { filterAreaOf, filterColumnsOfTable, tablesWithHeadings } from "./filters/table-filters.ts";
export { installDateComparisons, OPEN_PANEL } from "./filters/typed-dates.ts";
export { filterWholeLists } from "./filters/whole-list.ts";
export { followedLink, hasLinkingFormula, linkOfCell, linksOn } from "./links/cell-link.ts";
export { followLinkClicks, linkHint, openCellLink } from "./links/open-link.ts";
export { installPastedLinks } from "./links/pasted-links.ts";
export { applyHyperlinkOp, setCellLink } from "./links/set-link.ts";
export { keepLostFeatures } from "./lost-features.ts";
export { followMovedFeatures } from "./moved-features.ts";
export {
  defineName,
  installFileNames,
  isHiddenName,
  MAX_GRID_NAMES,
  nameReference,
  seenNames,
  withAbsoluteReferences,
} from "./names.ts";
export { installFileNotes, setCellNote } from "./notes.ts";
export { effectivePageSetup, pageSetupChange } from "./page-setup.ts";
export {
  filterColumnsOf,
  readBackConditionalFormats,
  readBackDataValidations,
  readBackDefinedNames,
  readBackFilters,
  readBackNotes,
} from "./read-back.ts";
export { installSheetFeatures } from "./sheet-features.ts";
export { withFixedSource } from "./validations/fixed-source.ts";
export { applyDataValidationOp } from "./validations/planned-validation.ts";
