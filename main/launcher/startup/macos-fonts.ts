/**
 * Makes the program's fonts available to other programs. Otherwise a viewer would warn of missing fonts in every
 * exported presentation.
 */
import { constants, existsSync } from "node:fs";
import { copyFile, mkdir, readdir, stat, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import type { AppPaths } from "@quorvel/desktop";
import type { Installation } from "../../base/index.ts";
import { logMain } from "../log.ts";

const FONTS_FOLDER = "quorvel-skills/pptx-craft/packages/core/assets/fonts";

export async function installMacosFonts(
  { system, root }: Pick<Installation, "system" | "root">,
  { home, userData }: Pick<AppPaths, "home" | "userData">,
): Promise<void> {
  if (system !== "darwin") return;
  const marker = join(userData, ".fonts_installed");
  if (existsSync(marker)) return logMain("macOS fonts already installed, skipping");
  const source = join(root, FONTS_FOLDER);
  if (!existsSync(source)) return logMain(`macOS fonts dir not found: ${source}`, "WARN");
  const target = join(home, "Library", "Fonts");
  await mkdir(target, { recursive: true });
  let copied = 0;
  for (const name of await readdir(source, { recursive: true })) {
    const [font, installed] = [join(source, name), join(target, basename(name))];
    if (!/\.ttf$/i.test(name) || existsSync(installed) || !(await stat(font)).isFile()) continue;
    await copyFile(font, installed, constants.COPYFILE_EXCL);
    copied++;
  }
  await writeFile(marker, new Date().toISOString());
  logMain(`macOS fonts installed: ${copied} TTF files copied to ~/Library/Fonts/`);
}
