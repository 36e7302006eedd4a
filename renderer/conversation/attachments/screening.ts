/**
 * Asks the desktop which files must not leave this computer. The page can't check that itself: it could be killed for
 * reading such a file.
 */
import { invokeDesktopChannel, isDesktopApp, resolveLocalFilePath } from "../desktop/index.ts";
import { t } from "./texts.ts";

interface Refusal {
  readonly names: readonly string[];
  readonly message: string;
}

/**
 * The files that are refused. Files without a path, such as pasted pictures, pass. So do all files when the desktop
 * can't tell.
 */
export async function screenFiles(files: readonly File[]): Promise<Refusal[]> {
  if (!isDesktopApp()) return [];
  const located = await Promise.all(
    files.map(async (file) => ({ name: file.name, path: await resolveLocalFilePath(file) })),
  );
  const paths = located.flatMap(({ path }) => path ?? []);
  if (paths.length === 0) return [];
  const found = await invokeDesktopChannel("upload.screen", { paths }).catch((error) => console.warn(error));
  if (!found) return [];
  const refused = (flagged: readonly string[], message: typeof t.rejectedClassified): Refusal[] => {
    const names = located.filter(({ path }) => path && flagged.includes(path)).map(({ name }) => name);
    return names.length > 0 ? [{ names, message: message({ names: names.join("、") }) }] : [];
  };
  return [...refused(found.classified, t.rejectedClassified), ...refused(found.sensitive, t.rejectedSensitive)];
}
