/** The files that are read for one page. They are not cached any longer, so the next time they are read again. */
import { FILE_BATCH_MAX_LENGTH } from "../../../shared/conversation/index.ts";
import { getOrCreate } from "../../../shared/index.ts";
import { extensionOf } from "../../rich-content/index.ts";
import type { CallBackend } from "../host.ts";
import { candidatesFor, type Place, webAddressOf } from "./references.ts";
import type { WebReader } from "./web.ts";

export interface Found {
  readonly path: string;
  readonly content: string;
}

/** Each function returns undefined for a reference that leads out of the project or can't be read. */
export interface Resources {
  text(reference: string, place: Place): Promise<Found | undefined>;
  dataUrl(reference: string, place: Place): Promise<Found | undefined>;
}

type ReadMany = (paths: string[]) => Promise<readonly Found[]>;

/** References that are requested at the same time are read with a single request, and each file only once. */
function finder(readMany: ReadMany): Resources["text"] {
  const reads = new Map<string, Promise<Found | undefined>>();
  let open: { readonly paths: string[]; readonly found: Promise<readonly Found[]> } | undefined;
  async function send(paths: string[]) {
    await new Promise((resolve) => setTimeout(resolve));
    if (open?.paths === paths) open = undefined;
    return readMany(paths);
  }
  async function read(path: string) {
    if (!open || open.paths.length === FILE_BATCH_MAX_LENGTH) {
      const paths: string[] = [];
      open = { paths, found: send(paths).catch(() => []) };
    }
    open.paths.push(path);
    return (await open.found).find((found) => found.path === path);
  }
  return async (reference, place) => {
    const candidates = candidatesFor(reference, place).map((path) => getOrCreate(reads, path, () => read(path)));
    return (await Promise.all(candidates)).find(Boolean);
  };
}

/** Browsers recognise pictures, fonts and sounds by their content, except for SVG. */
const mediaTypeOf = (path: string) => (extensionOf(path) === "svg" ? "image/svg+xml" : "application/octet-stream");

/** Reads references to the web here, since the page itself has no network access. */
function alsoFromWeb(inProject: Resources["text"], read: (address: string) => Promise<string | undefined>) {
  const reads = new Map<string, Promise<string | undefined>>();
  return async (reference: string, place: Place): Promise<Found | undefined> => {
    const path = webAddressOf(reference, place);
    if (!path) return inProject(reference, place);
    const content = await getOrCreate(reads, path, () => read(path));
    return content === undefined ? undefined : { path, content };
  };
}

/** `projectPath` is missing for attachments. */
export function pageResources(call: CallBackend, projectPath: string, web: WebReader, signal?: AbortSignal): Resources {
  const files = projectPath ? projectResources(call, projectPath, signal) : { text: nothing, dataUrl: nothing };
  return {
    text: alsoFromWeb(files.text, (address) => web.text(address, signal)),
    dataUrl: alsoFromWeb(files.dataUrl, (address) => web.dataUrl(address, signal)),
  };
}

const nothing = async () => undefined;

export function projectResources(call: CallBackend, projectPath: string, signal?: AbortSignal): Resources {
  return {
    text: finder(async (paths) => {
      const { results } = await call("readTexts", { body: { paths, projectPath } }, { signal });
      return results.filter((result) => result.ok);
    }),
    dataUrl: finder(async (paths) => {
      const { results } = await call("readBytesBatch", { body: { paths, projectPath } }, { signal });
      return results
        .filter((result) => result.ok)
        .map(({ path, contentBase64 }) => ({ path, content: `data:${mediaTypeOf(path)};base64,${contentBase64}` }));
    }),
  };
}
