/** Selects the editor's tools for a model, and shortens their descriptions. */
import { type AgentToolDef, asObject, asText, isJsonObject, type JsonObject } from "../../../ai-core/index.ts";

/**
 * The tools that only this program calls. If a model forgot one of them, its work would be lost or the person couldn't
 * edit.
 */
const NOT_FOR_MODELS = new Set([
  "open_pptx",
  "switch_file",
  "ping",
  "begin_ai_run",
  "commit_ai_run",
  "cancel_ai_run",
  "save_pptx",
  // This tool belongs to another way of making a deck from a template, which needs a call for each page.
  "prepare_slide_shell",
]);
/** The tool that composes a new deck in a style. It comes before all others, and has no use afterwards. */
const COMPOSER = "compose_deck";
/** Tools that are only described once the model asks for more. All descriptions would fill a small model's context. */
const SPECIAL = new Set([
  "apply_semantic_theme",
  "batch_add_label",
  "check_native_contract",
  "create_template_family",
  "execute_slide_script",
  "get_native_capabilities",
  "install_template",
  "light_cleanup_slides",
  "list_ai_snapshots",
  "normalize_title_style",
  "organize_deck_sections",
  "read_template_structure",
  "reflow_cards",
  "refresh_executive_style",
  "register_asset",
  "register_media",
  "render_slide",
  "replace_text",
  "replace_text_with_reflow",
  "restore_ai_snapshot",
  "suggest_font_size",
]);
/**
 * The arguments with which a client identifies itself in each call. The session adds them, since models make mistakes
 * there.
 */
const SESSION_ARGUMENTS = new Set([
  "requestId",
  "expectedRevision",
  "expectedDocumentId",
  "expectedSlideRevision",
  // Models always use pixels.
  "unit",
]);
const ABOUT_SESSION = /requestId|expectedRevision|expectedDocumentId|expectedSlideRevision|session-meta|AI run\b/;
/** The keywords of schemas for limits that no normal call exceeds. The server's error would explain them as well. */
const UNNEEDED_LIMITS = new Set(["minLength", "minItems", "minimum", "maximum", "additionalProperties", "$schema"]);
const GENEROUS_LIMITS: Readonly<Record<string, number>> = { maxItems: 30, maxLength: 80 };
/** The minimum length of texts that aren't repeated if an earlier tool has the same. */
const MIN_SHARED_LENGTH = 24;

interface ShortenedTool {
  readonly description: string;
  /** The headings of the paragraphs in the server's description that are added to ours. */
  readonly keeps?: readonly string[];
  /** The arguments that our models don't need. */
  readonly hides?: readonly string[];
}

/** Shorter descriptions for the tools with the longest ones. Models also have the advice in their prompt. */
const SHORTENED_TOOLS: Readonly<Record<string, ShortenedTool>> = {
  [COMPOSER]: {
    description: `Make all pages of the new deck in one call. You say what each page says, in blocks; places, sizes and colours follow from the deck's style. The first block of a page is its title: {"kind":"text","role":"title"}.
Roles: "cover" (title; subtitle: the message in one line; note: who and when). "toc" (numbered bullets), only from ten pages on. "section" (title, subtitle) before a chapter of several pages. "content". "closing" (title: what is to be decided or done; a subtitle or up to three bullets).
A content page has one message, which its title states in a sentence of at most 30 Chinese characters or 12 words. Below it stand one or two blocks, a callout where the page comes to a conclusion, and a text with role "note" for the source. Its cell says what kind of page it is: 3 points (bullets, each as "word: what of it"), 4 peers (two to four cards), 5 figures (kpi), 6 a chart, with two or three bullets or kpi beside it, 7 a process (three to five cards), 8 dates (cards whose titles are the times), 9 a table. Choose by the content, with at least four kinds in a deck.
Keep texts short: a card's body in one or two sentences, a bullet in one line.`,
    hides: ["contentRegion", "canvas", "roleBackgrounds", "backgroundAssets", "rolePages", "templatePageCount", "look"],
  },
  get_deck_outline: {
    description:
      "Start here: the canvas size, and per page its slideId and its elements with ids, px boxes and the beginning of their text. Indexes count from 0 (P1 is slideIndex 0).",
    hides: ["maxChars"],
  },
  read_slide: {
    description:
      'Read a page before you edit it. "elements": its elements with ids, full text and px boxes. "state": JSON with notes, comments, animations, chart data, every paragraph and run, and tables (table.rows[row][col]).',
  },
  check_layout: {
    description:
      "Audit the layout of a page: out of bounds, overflow, overlaps, contrast. Writing tools return the same for the pages they touch.",
  },
  describe_ops: { description: "The exact fields of ops, with an example of each.", hides: ["slideId"] },
  apply_ops: {
    description: `Edit the deck with ops, all or nothing, as one undo step. target is {slide, el}; for a group's child, add group beside op. A creating op may have clientRef:"name", and later ops of the call then say "@name". All lengths and font sizes are canvas px. A failing op returns its usage. The answer has a layoutAudit.`,
    keeps: ["Ops:", "Common signatures"],
    hides: ["isolation", "dry_run", "slideId"],
  },
  batch_replace_text: {
    description:
      'Reword texts of one page, all or nothing, keeping every paragraph\'s and run\'s form. mode "full_text" gives elements their whole new text, a line for each paragraph, as for a translation; "exact" replaces a phrase. For a chart\'s text, copy its chartText from read_slide. Table cells take the op setTableCell. textCoverage.uncovered lists what the batch left.',
  },
  insert_web_image: {
    description:
      "Place an image on a page. Without offset it is centred at the top, whatever lies there, so give one on a page that has content.",
  },
  find_replace_display_text: {
    description:
      'Replace a phrase in every text and table cell of the deck, keeping its looks. Check for status "partial", and finish what stillShown names.',
  },
  append_slide: {
    description: `Add a page at the end of the deck and fill it. It comes in the likeness of its neighbours, with their title, footer, number and logo. Write its title and its running text with setText on target.el "@title" and "@body": these have the deck's fonts, sizes, colours and bullets, so give none. The other ops are those of apply_ops, without target.slide.`,
  },
  compose_slide: {
    description:
      "Add a page behind another one and fill it like append_slide. It comes with the look and the section number of its place, which a page that is moved there lacks.",
  },
  add_chart_to_slide: {
    description:
      "Add a native chart to a page, in the deck's sizes and colours. It goes into the largest free room beside text, footer and logo, unless you give replaceElementId or region. Every series needs a value per category. Send only numbers that you were given.",
  },
  add_table_to_slide: {
    description: "Add a native table to a page, placed and dressed like a chart. Every row needs a cell per header.",
  },
  snapshot_slide: { description: "See a page as a picture." },
  duplicate_slide: { description: "Copy a page to just after itself." },
  move_slide: { description: "Move a page." },
  delete_slide: { description: "Delete a page." },
  undo: {
    description:
      "Take back your latest edit of this answer. Before your first one, it takes back the deck's last step: an edit of the person, or all edits of an earlier answer at once. So when they want the deck as it was before your last answer, call it once. The result says what it took back, and what the next call would: go on only if they want that back too, and redo what they didn't mean. If they mean only a part of a step, change that part back instead.",
  },
  redo: { description: "Make the edit again that was taken back last." },
};

export function isForModels({ name }: AgentToolDef): boolean {
  return !NOT_FOR_MODELS.has(name) && name !== COMPOSER;
}

export function isComposer({ name }: AgentToolDef): boolean {
  return name === COMPOSER;
}

export function isSpecial({ name }: AgentToolDef): boolean {
  return SPECIAL.has(name);
}

/** Matches fields that hold a page number, a range of pages or a new position. */
const PAGE_FIELD = /slide|page|^(to|target|afterIndex)$/i;

/** How the editor's descriptions call a file's place. Models name files by their paths in the project folder. */
const ABOUT_PLACE = /absolute ((?:\S+ )?path) inside the invocation's workspace/g;

/** Tells whether a call refers to pages by their numbers, which change when the person adds, removes or moves pages. */
export function countsPages(input: Json, field = ""): boolean {
  if (Array.isArray(input)) return input.some((item) => countsPages(item, field));
  if (!isJsonObject(input)) return PAGE_FIELD.test(field) && /^\d+$/.test(String(input));
  // The server corrects misspelt names of a target's fields.
  return Object.entries(input).some(([key, value]) => countsPages(value, field === "target" ? field : key));
}

/**
 * Shortens the tools' descriptions. Arguments that the session adds are left out, and so are repetitions: models read
 * all tools together, so common explanations are only in the first one.
 */
export function withShortDescriptions(tools: readonly AgentToolDef[]): AgentToolDef[] {
  const firstWith = new Map<string, string>();
  return tools.map(withShortDescription).map(({ name, description = "", inputSchema, ...tool }) => {
    const isKnown = (text: string) => {
      const first = firstWith.get(text) ?? name;
      if (text.length > MIN_SHARED_LENGTH) firstWith.set(text, first);
      return first !== name;
    };
    const said = withoutKnown(description, isKnown, firstWith);
    return { ...tool, name, description: said, inputSchema: brief(inputSchema, isKnown) };
  });
}

function withShortDescription({ inputSchema, ...tool }: AgentToolDef): AgentToolDef {
  const shortened = SHORTENED_TOOLS[tool.name];
  if (!shortened) return { ...tool, inputSchema };
  const { keeps = [], hides = [] } = shortened;
  const kept = (tool.description ?? "")
    .split("\n\n")
    .filter((text) => keeps.some((heading) => text.startsWith(heading)));
  const schema = asObject(inputSchema);
  const properties = Object.entries(asObject(schema.properties)).filter(([name]) => !hides.includes(name));
  const required = Array.isArray(schema.required)
    ? schema.required.filter((name) => !hides.includes(String(name)))
    : [];
  return {
    ...tool,
    description: [shortened.description, ...kept].join("\n\n"),
    inputSchema: { ...schema, properties: Object.fromEntries(properties), required },
  };
}

type IsKnown = (text: string) => boolean;
type Json = JsonObject[string];

function briefValue(value: Json, isKnown: IsKnown): Json {
  if (Array.isArray(value)) return value.map((item) => briefValue(item, isKnown));
  if (!isJsonObject(value)) return value;
  const { properties, required: _, ...rest } = value;
  // If an earlier tool has the same record, it is only mentioned by its name.
  return brief(properties && isKnown(JSON.stringify(properties)) ? rest : value, isKnown);
}

function brief({ properties, required, description, ...rest }: JsonObject, isKnown: IsKnown): JsonObject {
  const said = sentencesOf(asText(description)).filter((text) => !ABOUT_SESSION.test(text));
  const text = said.join(" ").replace(ABOUT_PLACE, "existing $1 in the project folder");
  const shown: JsonObject = text && !isKnown(text) ? { description: text } : {};
  const fields = Object.entries(rest).filter(([key, value]) => !isIdle(key, value));
  const schema = { ...Object.fromEntries(fields.map(([key, value]) => [key, briefValue(value, isKnown)])), ...shown };
  if (!isJsonObject(properties)) return schema;
  const named = Array.isArray(required) ? required.filter((key) => !SESSION_ARGUMENTS.has(String(key))) : [];
  const own = Object.entries(properties).filter(([key]) => !SESSION_ARGUMENTS.has(key));
  return {
    ...schema,
    properties: Object.fromEntries(own.map(([key, value]) => [key, briefValue(value, isKnown)])),
    ...(named.length > 0 && { required: named }),
  };
}

function isIdle(key: string, value: unknown): boolean {
  return UNNEEDED_LIMITS.has(key) || (typeof value === "number" && value >= (GENEROUS_LIMITS[key] ?? Infinity));
}

/** Removes sentences that are already in earlier tools. Paragraphs stay separate. */
function withoutKnown(description: string, isKnown: IsKnown, firstWith: ReadonlyMap<string, string>): string {
  const others = new Set<string>();
  const paragraphs = description.split("\n\n").map((paragraph) =>
    sentencesOf(paragraph)
      .filter((sentence) => {
        if (ABOUT_SESSION.test(sentence)) return false;
        const known = isKnown(sentence);
        if (known) others.add(firstWith.get(sentence) ?? "");
        return !known;
      })
      .join(" "),
  );
  const rest = others.size > 0 ? [`For the rest, see ${[...others].join(" and ")}.`] : [];
  return [...paragraphs, ...rest].filter(Boolean).join("\n");
}

function sentencesOf(text: string): string[] {
  return text.split(/(?<=[.:]) (?=[A-Z])/);
}
