import { FORM_LIST_MARK, FORM_METADATA, UPLOAD_MAX_BYTES } from "../../shared/conversation/index.ts";
import { MIB } from "../../shared/index.ts";
import { refuse } from "../base/index.ts";

const MAX_JSON_BYTES = 4 * MIB;
const MAX_FORM_BYTES = UPLOAD_MAX_BYTES + MIB;

export async function readJsonBody(request: Request): Promise<unknown> {
  const bytes = (await readAtMost(request, MAX_JSON_BYTES)) ?? refuse("TOO_LARGE");
  return new Response(bytes).json().catch(() => refuse("INVALID_REQUEST"));
}

/** Reads a body: either JSON, or a form with files whose other fields are JSON in a single field. */
export async function readFilesBody(request: Request): Promise<unknown> {
  if (!request.headers.get("Content-Type")?.startsWith("multipart/form-data")) return readJsonBody(request);
  const form = await readForm(request);
  const fields = await new Response(form.get(FORM_METADATA)).json().catch(() => refuse("INVALID_REQUEST"));
  const files = [...new Set(form.keys())]
    .filter((name) => name !== FORM_METADATA)
    .map((name) =>
      name.endsWith(FORM_LIST_MARK)
        ? [name.slice(0, -FORM_LIST_MARK.length), form.getAll(name)]
        : [name, form.get(name)],
    );
  return { ...fields, ...Object.fromEntries(files) };
}

export async function readFormBody(request: Request): Promise<unknown> {
  return Object.fromEntries(await readForm(request));
}

async function readForm(request: Request): Promise<FormData> {
  const bytes = (await readAtMost(request, MAX_FORM_BYTES)) ?? refuse("UPLOAD_TOO_LARGE");
  const headers = { "Content-Type": request.headers.get("Content-Type") ?? "" };
  return new Response(bytes, { headers }).formData().catch(() => refuse("INVALID_REQUEST"));
}

/**
 * Reads a body up to a limit. A larger one is still read to its end but not kept, since the sender wouldn't get the
 * error otherwise.
 */
async function readAtMost(request: Request, limit: number): Promise<Buffer<ArrayBuffer> | undefined> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  const write = (chunk: Uint8Array) => {
    size += chunk.length;
    if (size <= limit) chunks.push(chunk);
  };
  await request.body?.pipeTo(new WritableStream({ write }));
  return size <= limit ? Buffer.concat(chunks) : undefined;
}
