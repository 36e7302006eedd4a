/** The models that experts and teams can use, and unsaved changes to teams. */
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
