import { type FontEntry, fontEntry } from "./font-entry.ts";
import { type FaceStyle, fontKey, REGULAR, weightNumber } from "./font-key.ts";
import type { FontRegistry, FontRequest, ResolvedFace } from "./font-registry.ts";
import { type PrivateFace, registerPrivateFace } from "./private-faces.ts";

/** The entry of the installed face for a request. A face that the page cannot find by name is offered to it. */
export function installedEntry(registry: FontRegistry, request: FontRequest, owner?: string): FontEntry | undefined {
  const found = registry.resolve(request);
  if (!found) return undefined;
  const offered = registry.isPrivate(found.path)
    ? privateFolderFace(registry, found, request)
    : weightNumberedFace(found, request);
  if (offered) registerPrivateFace(offered, owner);
  const entry = fontEntry(found.font, offered?.family ?? found.family, request.bold);
  return { ...entry, substituted: found.substituted ?? false };
}

/** Where the family has no styled face, the regular one is offered as regular, and the page synthesises the style. */
function privateFolderFace(registry: FontRegistry, found: ResolvedFace, request: FontRequest): PrivateFace {
  const regular = request.bold || request.italic ? registry.resolve({ ...request, ...REGULAR }) : found;
  const isRegular = regular?.path === found.path && regular.offset === found.offset;
  return isRegular ? privateFace(regular, regular.family, REGULAR) : privateFace(found, found.family, request);
}

/** A page knows "Hiragino Sans" but not which of its weights "W6" means, so it gets that face under the full name. */
function weightNumberedFace(found: ResolvedFace, request: FontRequest): PrivateFace | undefined {
  const weight = weightNumber(request.fontFamily);
  if (!weight) return undefined;
  const family = fontKey(found.family).endsWith(weight) ? found.family : `${found.family} ${weight.toUpperCase()}`;
  return privateFace(found, family, request);
}

function privateFace({ path, offset }: ResolvedFace, family: string, { bold, italic }: FaceStyle): PrivateFace {
  return { family, bold, italic, path, offset };
}
