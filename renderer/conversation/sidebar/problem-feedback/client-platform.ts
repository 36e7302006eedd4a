/** Detects the system on which the page runs, as far as a browser tells. */

interface HighEntropyValues {
  readonly platform?: string;
  readonly architecture?: string;
  readonly bitness?: string;
}

/** The fields of `navigator` that are read here. Not every browser has `userAgentData`. */
export interface ClientNavigator {
  readonly platform: string;
  readonly userAgent: string;
  readonly userAgentData?: {
    readonly platform: string;
    getHighEntropyValues?(hints: readonly string[]): Promise<HighEntropyValues>;
  };
}

interface ClientPlatform {
  readonly platform: string;
  readonly os: string;
  readonly arch: string;
}

/** The first match counts: an iPad can call itself a Mac, and Android is also a Linux. */
const SYSTEMS: readonly (readonly [RegExp, string])[] = [
  [/SerrinOS|OpenSerrin/i, "SerrinOS"],
  [/iphone|ipad|ipod/i, "iOS"],
  [/mac/i, "macOS"],
  [/win/i, "Windows"],
  [/android/i, "Android"],
  [/linux|cros/i, "Linux"],
];

const ARCHITECTURES: readonly (readonly [RegExp, string])[] = [
  [/aarch64|arm64|armv8/i, "arm64"],
  [/\barm/i, "arm"],
  [/x86_64|x64|win64|wow64|amd64/i, "x64"],
  [/i[3-6]86|x86/i, "x86"],
];

const BY_HINTS: Readonly<Record<string, string>> = { "x86 64": "x64", "x86 32": "x86", "arm 64": "arm64" };

const firstIn = (rules: typeof SYSTEMS, text: string) => rules.find(([pattern]) => pattern.test(text))?.[1];

/** Describes the platform. `label` names the program in which the page runs. */
export async function detectClientPlatform(
  label: string,
  client: ClientNavigator = navigator,
): Promise<ClientPlatform> {
  const { platform, userAgent, userAgentData } = client;
  const wanted = ["platform", "architecture", "bitness"];
  const hints = await userAgentData?.getHighEntropyValues?.(wanted).catch(() => undefined);
  const { architecture = "", bitness = "" } = hints ?? {};
  const told = `${userAgent} ${platform}`;
  const hinted = hints?.platform || userAgentData?.platform;
  const os = firstIn(SYSTEMS.slice(0, 1), `${told} ${hinted}`) ?? (hinted || firstIn(SYSTEMS, told));
  const arch = BY_HINTS[`${architecture} ${bitness}`] ?? (architecture || firstIn(ARCHITECTURES, told));
  return { platform: label.trim() || "unknown", os: os ?? "unknown", arch: arch ?? "unknown" };
}
