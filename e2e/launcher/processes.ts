/** Finds all processes that run for a home folder, whatever their parent is. This works on Linux only. */
import { readdirSync, readFileSync } from "node:fs";
import { orElse } from "../../shared/index.ts";
import { type Home, Program } from "../driver/index.ts";

export const CAN_LIST_PROCESSES = process.platform === "linux";
export const FREE_PORTS = {
  QUORVEL_WEB_PORT: "0",
  QUORVEL_API_PORT: "0",
  TOVEL_PPTX_MCP_PORT: "0",
  TOVEL_XLSX_MCP_PORT: "0",
};

export function processesOf({ folder }: Home): { pid: number; command: string }[] {
  const read = (id: string, file: string) => orElse(() => readFileSync(`/proc/${id}/${file}`, "utf8"), "");
  return readdirSync("/proc")
    .filter((id) => /^\d+$/.test(id) && (read(id, "environ") + read(id, "cmdline")).includes(folder))
    .map((id) => ({ pid: Number(id), command: read(id, "cmdline") }));
}

export function browserOf(home: Home): number | undefined {
  const isBrowser = (command: string) => command.includes("--remote-debugging-pipe") && !command.includes("--type=");
  return processesOf(home).find(({ command }) => isBrowser(command))?.pid;
}

export function supervisorOf(home: Home): number | undefined {
  return processesOf(home).find(({ command }) => command.includes("service-host/main.js\0--mode\0serve"))?.pid;
}

/** Starts the program without waiting until it is ready, and without connecting to it. */
export function launch(home: Home, args: readonly string[] = [], env: NodeJS.ProcessEnv = {}, cwd?: string): Program {
  const program = new Program(home, args, { ...FREE_PORTS, ...env }, cwd);
  home.programs.push(program);
  return program;
}
