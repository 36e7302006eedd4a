/** Which of the editor's tools a model gets, and how it is told of them. */
import { type AgentToolDef, asObject } from "../../../ai-core/index.ts";

/** These are ours to call. A model that forgot one of them would lose its work, or lock the person out. */
const NOT_FOR_MODELS = new Set([
  "open_pptx",
  "switch_file",
  "ping",
  "begin_ai_run",
  "commit_ai_run",
  "cancel_ai_run",
  "save_pptx",
]);
/** These build on a template pack beside the deck, which no project has. */
const FOR_TEMPLATE_PACKS = new Set(["compose_deck", "prepare_slide_shell"]);
/** All of them would fill a small model's window. These are shown once it asks for more. */
const SPECIAL = new Set([
  "apply_semantic_theme",
  "batch_add_label",
  "check_native_contract",
  "compose_slide",
  "create_template_family",
  "execute_slide_script",
  "get_native_capabilities",
  "install_template",
  "light_cleanup_slides",
  "list_ai_snapshots",
  "normalize_title_style",
  "organize_deck_sections",
  "read_template_structure",
  "redo",
  "reflow_cards",
  "refresh_executive_style",
  "register_asset",
  "register_media",
  "render_slide",
  "replace_text_with_reflow",
  "restore_ai_snapshot",
  "suggest_font_size",
]);
/** What a client says of itself with each call. The session knows it better than a model that copies it. */
const OURS_TO_SAY = new Set(["requestId", "expectedRevision", "expectedDocumentId"]);

export function isForModels({ name }: AgentToolDef): boolean {
  return !NOT_FOR_MODELS.has(name) && !FOR_TEMPLATE_PACKS.has(name);
}

export function isSpecial({ name }: AgentToolDef): boolean {
  return SPECIAL.has(name);
}

/** Without what the session says itself, and without bounds that no number passes. */
export function briefly({ inputSchema, ...tool }: AgentToolDef): AgentToolDef {
  const schema = asObject(
    JSON.parse(JSON.stringify(inputSchema), (_, value) =>
      Math.abs(value) === Number.MAX_SAFE_INTEGER ? undefined : value,
    ),
  );
  const properties = Object.entries(asObject(schema.properties)).filter(([name]) => !OURS_TO_SAY.has(name));
  const required = Array.isArray(schema.required)
    ? schema.required.filter((name) => !OURS_TO_SAY.has(String(name)))
    : [];
  return { ...tool, inputSchema: { ...schema, properties: Object.fromEntries(properties), required } };
}
