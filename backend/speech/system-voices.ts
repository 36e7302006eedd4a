/** The system's own programs for speech. The text never leaves the computer. */
import { spawn } from "node:child_process";
import { constants } from "node:fs";
import { access, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { buffer, text } from "node:stream/consumers";
import { programEnvironment } from "../connectors/index.ts";

type Language = "zh" | "en";

/** A program that reads text from its input. It writes the speech as a WAV to its output, or to a file. */
interface VoiceProgram {
  readonly command: string;
  readonly args: readonly string[];
  readonly file?: string;
}

const SAY = "/usr/bin/say";
const ESPEAK = "espeak-ng";
const POWERSHELL = "System32/WindowsPowerShell/v1.0/powershell.exe";

const WINDOWS_SPEECH = (culture: string) => `
$ErrorActionPreference = "Stop"
Add-Type -AssemblyName System.Speech
$text = (New-Object IO.StreamReader([Console]::OpenStandardInput(), [Text.Encoding]::UTF8)).ReadToEnd()
$voice = New-Object System.Speech.Synthesis.SpeechSynthesizer
$voice.SelectVoiceByHints("NotSet", "NotSet", 0, [Globalization.CultureInfo]"${culture}")
$sound = New-Object IO.MemoryStream
$voice.SetOutputToWaveStream($sound)
$voice.Speak($text)
$voice.Dispose()
$bytes = $sound.ToArray()
$out = [Console]::OpenStandardOutput()
$out.Write($bytes, 0, $bytes.Length)
$out.Flush()`;

function languageOf(words: string): Language {
  return /\p{Script=Han}/u.test(words) ? "zh" : "en";
}

/** The first Chinese voice in the output of `say`, which has lines such as "Tingting   zh_CN   # 你好". */
function chineseVoiceIn(list: string): string | undefined {
  return /^(.+?)\s+zh[_-]CN\s/m.exec(list)?.[1];
}

/** The path of the system's program for speech, if it has one. */
export async function findVoiceProgram(
  system: NodeJS.Platform = process.platform,
  environment: Readonly<Record<string, string | undefined>> = programEnvironment({}),
): Promise<string | undefined> {
  const places =
    system === "win32"
      ? [join(environment.SystemRoot ?? environment.SYSTEMROOT ?? "C:/Windows", POWERSHELL)]
      : system === "darwin"
        ? [SAY]
        : (environment.PATH ?? "").split(delimiter).map((folder) => join(folder, ESPEAK));
  for (const place of places) {
    const isThere = await access(place, constants.X_OK).then(
      () => true,
      () => false,
    );
    if (isThere) return place;
  }
  return undefined;
}

async function programFor(
  system: NodeJS.Platform,
  command: string,
  language: Language,
  signal: AbortSignal,
): Promise<VoiceProgram> {
  if (system === "win32") {
    const script = Buffer.from(WINDOWS_SPEECH(language === "zh" ? "zh-CN" : "en-US"), "utf16le").toString("base64");
    return { command, args: ["-NoProfile", "-NonInteractive", "-EncodedCommand", script] };
  }
  if (system === "darwin") {
    const file = join(tmpdir(), `quorvel-speech-${crypto.randomUUID()}.wav`);
    const listed = language === "zh" ? await run({ command, args: ["-v", "?"] }, "", signal) : undefined;
    const voice = listed && chineseVoiceIn(listed.toString("utf8"));
    return {
      command,
      args: [...(voice ? ["-v", voice] : []), "-o", file, "--data-format=LEI16@22050", "-f", "-"],
      file,
    };
  }
  return { command, args: ["--stdin", "--stdout", "-v", language === "zh" ? "cmn" : "en"] };
}

async function run({ command, args }: VoiceProgram, said: string, signal: AbortSignal): Promise<Buffer> {
  const child = spawn(command, args, { env: programEnvironment({}), windowsHide: true, signal });
  const ended = new Promise<number | null>((resolve, reject) => {
    child.on("error", reject);
    child.on("close", resolve);
  });
  // A program that exits early doesn't read the rest. Its exit code tells why.
  child.stdin.on("error", () => {});
  child.stdin.end(said);
  const [code, out, complaint] = await Promise.all([ended, buffer(child.stdout), text(child.stderr)]);
  if (code !== 0) throw new Error(complaint.trim() || `The voice ended with ${code}`);
  return out;
}

/** Speaks a text, and returns the WAV. */
export async function sayAloud(
  command: string,
  words: string,
  signal: AbortSignal,
  system = process.platform,
): Promise<Buffer> {
  const program = await programFor(system, command, languageOf(words), signal);
  try {
    const out = await run(program, words, signal);
    return program.file ? await readFile(program.file) : out;
  } finally {
    if (program.file) await rm(program.file, { force: true });
  }
}
