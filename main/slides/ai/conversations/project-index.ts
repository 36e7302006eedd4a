/** The file with the projects, and with each presentation's conversation and project. */
import { dirname } from "node:path";
import { readJson } from "@quorvel/service-host/small-files";
import { z } from "zod";
import { makePrivateFolder, writeDurableJson } from "../../../../machine/index.ts";
import type { ChatProject } from "../../../../pptx-runtime/contract/index.ts";

export const DEFAULT_PROJECT_ID = "default";

const projectSchema = z.object({ id: z.string(), name: z.string(), createdAt: z.string(), updatedAt: z.string() });
const bindingSchema = z.object({
  projectId: z.string(),
  conversationId: z.string(),
  displayName: z.string(),
  /** The number of the last message before the latest new chat. It and all earlier ones are hidden. */
  activeAfterSeq: z.int().optional(),
});
const indexSchema = z.object({
  version: z.literal(1),
  projects: z.array(z.unknown()),
  bindings: z.record(z.string(), z.unknown()),
});

export type Project = z.infer<typeof projectSchema>;
export type Binding = z.infer<typeof bindingSchema>;

export interface ProjectIndex {
  projects: Project[];
  /** The bindings by document key. */
  readonly bindings: Map<string, Binding>;
}

/**
 * Reads the file. Invalid entries are left out. Throws if the file can't be read, since it must not be replaced then.
 */
export async function readIndex(path: string): Promise<ProjectIndex> {
  const stored = indexSchema.safeParse(await readJson(path)).data;
  const projects = (stored?.projects ?? []).flatMap((entry) => projectSchema.safeParse(entry).data ?? []);
  if (!projects.some(({ id }) => id === DEFAULT_PROJECT_ID))
    projects.unshift(newProject(DEFAULT_PROJECT_ID, "Default Project"));
  const bindings = new Map<string, Binding>();
  for (const [key, entry] of Object.entries(stored?.bindings ?? {})) {
    const binding = bindingSchema.safeParse(entry).data;
    if (binding) bindings.set(key, binding);
  }
  return { projects, bindings };
}

export async function writeIndex(path: string, { projects, bindings }: ProjectIndex): Promise<void> {
  await makePrivateFolder(dirname(path));
  await writeDurableJson(path, { version: 1, projects, bindings: Object.fromEntries(bindings) });
}

export function newProject(id: string, name: string): Project {
  const now = new Date().toISOString();
  return { id, name, createdAt: now, updatedAt: now };
}

export function requireProject({ projects }: ProjectIndex, id: string): Project {
  const project = projects.find((one) => one.id === id);
  if (!project) throw new Error("PROJECT_NOT_FOUND");
  return project;
}

export function bindingsOf({ bindings }: ProjectIndex, projectId: string): [documentKey: string, Binding][] {
  return [...bindings].filter(([, binding]) => binding.projectId === projectId);
}

export function describeProject(index: ProjectIndex, project: Project): ChatProject {
  const { id, updatedAt } = project;
  return {
    ...project,
    fileCount: bindingsOf(index, id).length,
    lastActiveAt: updatedAt,
    isDefault: id === DEFAULT_PROJECT_ID,
  };
}
