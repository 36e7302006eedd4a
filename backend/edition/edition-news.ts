import { z } from "zod";
import { type EditionNews, EditionNewsSchema } from "../../shared/conversation/index.ts";
import { logFailure, type Settings } from "../base/index.ts";

const DefinitionsSchema = z.object({ definitions: z.record(z.string(), z.string()) });

/** From the definition of the edition that runs. A faulty one adds nothing, and keeps nobody out. */
export function readEditionNews({ distributions, distributionId = "" }: Settings): EditionNews {
  if (!distributions) return {};
  try {
    const { definitions } = DefinitionsSchema.parse(JSON.parse(distributions));
    return EditionNewsSchema.parse(JSON.parse(definitions[distributionId.toLowerCase()] ?? "{}"));
  } catch (error) {
    logFailure("reading the edition's definition", error);
    return {};
  }
}
