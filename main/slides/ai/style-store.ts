/**
 * Stores styles, which are texts that describe how a deck looks. A style is stored beside its deck, or as a named
 * template for other decks.
 */
import { randomBytes } from "node:crypto";
import { constants, lstat, mkdir, open, readdir } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { asObject, asText, type JsonValue } from "../../../ai-core/index.ts";
import {
  PRIVATE_FOLDER_MODE,
  syncDirectory,
  unlessMissing,
  withOpenFile,
  writePrivateFile,
} from "../../../machine/index.ts";
import type { SlidesArgs, SlidesResult } from "../../../pptx-runtime/contract/index.ts";
import { MIB } from "../../../shared/index.ts";

const MAX_SIDECAR_BYTES = 2 * MIB;
const MAX_TEMPLATE_BYTES = MIB;
const MAX_TEMPLATES = 200;
const DECK_ENDING = /\.pptx$/i;

const INVALID_NAME = { ok: false, error: "Invalid template name" } as const;

type Style = SlidesArgs<"saveStyleSidecar">[0];

/** Saves a deck's style beside it. If that fails, the page isn't told the reason. */
export async function saveStyleSidecar(deckPath: string, style: Style): Promise<{ ok: boolean }> {
  try {
    if (!DECK_ENDING.test(deckPath) || !(await lstat(deckPath)).isFile()) return { ok: false };
    await writeJsonAtomically(deckPath.replace(DECK_ENDING, ".styleskill.json"), styleData(style), MAX_SIDECAR_BYTES);
    return { ok: true };
  } catch {
    return { ok: false };
  }
}

export async function saveStyleTemplate(
  folder: string,
  given: string,
  style: Style,
): Promise<SlidesResult<"saveStyleTemplate">> {
  const name = safeTemplateName(given);
  if (!name) return INVALID_NAME;
  try {
    const template = { ...styleData(style), name };
    const path = join(folder, `${name}.json`);
    if (!(await regularFileIdentity(path)) && (await templateFiles(folder)).length >= MAX_TEMPLATES) {
      return { ok: false, error: "Style template limit reached" };
    }
    await writeJsonAtomically(path, template, MAX_TEMPLATE_BYTES);
    return { ok: true };
  } catch (error) {
    return { ok: false, error: String(error) };
  }
}

/** Lists the templates. Files that can't be read are left out. */
export async function listStyleTemplates(folder: string): Promise<SlidesResult<"listStyleTemplates">> {
  const templates = [];
  for (const file of await templateFiles(folder)) {
    const stored = await readTemplate(join(folder, file)).catch(() => null);
    if (stored === null) continue;
    const { name, topic, createdAt } = asObject(stored);
    // Texts are shortened to the page's limits. Otherwise a single file that a person has put there could make the
    // whole list invalid.
    templates.push({
      name: (asText(name) || basename(file, ".json")).slice(0, 255),
      topic: asText(topic).slice(0, 4096),
      createdAt: asText(createdAt).slice(0, 128),
    });
  }
  return templates.sort((left, right) => left.name.localeCompare(right.name));
}

export async function loadStyleTemplate(folder: string, given: string): Promise<SlidesResult<"loadStyleTemplate">> {
  const name = safeTemplateName(given);
  if (!name) return INVALID_NAME;
  try {
    const { styleSkill, topic } = asObject(await readTemplate(join(folder, `${name}.json`)));
    if (!asText(styleSkill)) return { ok: false, error: `Template ${name} has no style skill` };
    return { ok: true, styleSkill: asText(styleSkill), topic: asText(topic) };
  } catch (error) {
    return { ok: false, error: String(error) };
  }
}

function styleData({ topic, styleSkill, createdAt }: Style): Style {
  if (topic.length > 10_000 || styleSkill.length > 2_000_000 || createdAt.length > 100) {
    throw new TypeError("Style skill data exceeds the persistence limit");
  }
  return { topic, styleSkill, createdAt };
}

function safeTemplateName(value: string): string | undefined {
  const name = value.trim().normalize("NFC");
  return name.length <= 64 && !/^\.{0,2}$|[\\/:*?"<>|\p{Cc}]/u.test(name) ? name : undefined;
}

async function templateFiles(folder: string): Promise<string[]> {
  const entries = (await unlessMissing(readdir(folder, { withFileTypes: true }))) ?? [];
  return entries.filter((entry) => entry.isFile() && entry.name.endsWith(".json")).map(({ name }) => name);
}

function readTemplate(path: string): Promise<JsonValue> {
  return withOpenFile(open(path, constants.O_RDONLY | constants.O_NOFOLLOW), async (file) => {
    if (!(await file.stat()).isFile()) throw new Error("Style template must be a regular file");
    return JSON.parse(await file.readFile("utf8"));
  });
}

/**
 * Writes a file in a single step. Links aren't followed, and a file that another program has changed meanwhile isn't
 * overwritten.
 */
async function writeJsonAtomically(path: string, value: object, maxBytes: number): Promise<void> {
  const folder = dirname(path);
  await mkdir(folder, { recursive: true, mode: PRIVATE_FOLDER_MODE });
  const place = async () => {
    const status = await lstat(folder);
    return status.isDirectory() && `${status.dev}:${status.ino} ${await regularFileIdentity(path)}`;
  };
  const before = await place();
  if (!before) throw new Error("Style target directory is unsafe");
  const content = Buffer.from(`${JSON.stringify(value, null, 2)}\n`);
  if (content.length > maxBytes) throw new Error("Style data exceeds the persistence limit");
  await writePrivateFile({
    path,
    content,
    tempPath: `${path}.${process.pid}.${randomBytes(8).toString("hex")}.tmp`,
    async beforeRename() {
      if ((await place()) !== before) throw new Error("Style target changed during save");
    },
  });
  await syncDirectory(folder);
}

/** A value that is the same for as long as nobody changes the file. Undefined if there is no such file. */
async function regularFileIdentity(path: string): Promise<string | undefined> {
  const status = await unlessMissing(lstat(path));
  if (status && !status.isFile()) throw new Error("Style target must be a regular file");
  return status && [status.dev, status.ino, status.size, status.mtimeMs].join(":");
}
