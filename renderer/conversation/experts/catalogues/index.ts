/** What experts and teams can be given, and changes to teams that are not saved yet. */
export {
  type CodeAgentModel,
  loadCodeAgentModels,
  refreshCodeAgentModels,
  useCodeAgentModels,
} from "./code-agent-models.ts";
export {
  allOcrToolsSelected,
  NO_OCR_TOOLS,
  OCR_TOOLS,
  type OcrSelection,
  ocrToolTitle,
  selectedOcrTools,
} from "./ocr-tools.ts";
export { NEW_TEAM, persistedTeamDrafts, type TeamDraft } from "./team-drafts.ts";
