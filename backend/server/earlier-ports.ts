/**
 * Where the last backend listened. What the page stores belongs to its origin, and so to the port: on another one the
 * person's settings and drafts would be gone.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { logFailure } from "../base/index.ts";
import type { Ports } from "./listener.ts";

const port = z.int().min(1).max(65_535);
const portsSchema = z.object({ webPort: port, apiPort: port });

const fileIn = (folder: string) => join(folder, "ports.json");

export async function readEarlierPorts(folder: string): Promise<Ports | undefined> {
  const text = await readFile(fileIn(folder), "utf8").catch(() => "");
  try {
    return portsSchema.parse(JSON.parse(text));
  } catch {
    return undefined;
  }
}

export async function rememberPorts(folder: string, ports: Ports): Promise<void> {
  await writeFile(fileIn(folder), JSON.stringify(ports)).catch((error) =>
    logFailure("keeping the ports failed", error),
  );
}
