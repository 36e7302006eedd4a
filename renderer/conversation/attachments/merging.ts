/** Decides which files a draft has after others were added, and under which names. */
import { ATTACHMENTS_MAX_COUNT } from "../../../shared/conversation/index.ts";
import { twoDigits } from "../../../shared/index.ts";

const PASTED_NAME = /^图片-\d{8}-\d{9}/;

export function pastedImageName({ name, type }: Pick<File, "name" | "type">, now = new Date()): string {
  const two = (...parts: number[]) => parts.map(twoDigits).join("");
  const day = two(now.getFullYear(), now.getMonth() + 1, now.getDate());
  const time = two(now.getHours(), now.getMinutes(), now.getSeconds()) + `${now.getMilliseconds()}`.padStart(3, "0");
  const extension = /\.([a-z\d]+)$/i.exec(name)?.[1] ?? /\/([a-z\d]+)/i.exec(type)?.[1];
  return `图片-${day}-${time}${extension ? `.${extension}` : ""}`;
}

export function renamed(file: File, name: string): File {
  return name === file.name ? file : new File([file], name, { type: file.type, lastModified: file.lastModified });
}

/**
 * Adds files to a draft. A file replaces an earlier one with the same name, as a newer version of it; pasted pictures
 * get new names instead.
 */
export function mergeAttachments<Held extends { readonly name: string }>(
  current: readonly Held[],
  incoming: readonly File[],
  limit = ATTACHMENTS_MAX_COUNT,
): { files: (Held | File)[]; dropped: number } {
  const files: (Held | File)[] = [...current];
  const placeOf = (name: string) => files.findIndex((held) => held.name.toLowerCase() === name.toLowerCase());
  let dropped = 0;
  for (const file of incoming) {
    const wanted = file.name || pastedImageName(file);
    let name = wanted;
    for (let count = 1; PASTED_NAME.test(name) && placeOf(name) >= 0; count++) {
      name = wanted.replace(/(\.[^.]*)?$/, `(${count})$1`);
    }
    if (placeOf(name) >= 0) files[placeOf(name)] = file;
    else if (files.length < limit) files.push(renamed(file, name));
    else dropped++;
  }
  return { files: files.slice(0, limit), dropped };
}
