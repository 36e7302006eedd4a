/** Skills: folders with a `SKILL.md`, which tells agents how to do a kind of work. */
import { z } from "zod";
import { SkillNameSchema } from "../skills/names.ts";

export const SkillSchema = z.object({
  /** The name of the skill and of its folder. In a message, `[[skill:NAME]]` refers to it. */
  name: z.string(),
  displayName: z.string(),
  description: z.string(),
  iconUrl: z.string().optional(),
  /** The category from the skill's header. */
  category: z.string().optional(),
  /** "built-in" skills come with the program, and "local" ones were added by the person. */
  source: z.string(),
  /** Whether agents can use the skill. */
  enabled: z.boolean(),
});
export type Skill = z.infer<typeof SkillSchema>;

export type SkillFileNode =
  | { readonly type: "file"; readonly name: string; readonly path: string; readonly size: number }
  | {
      readonly type: "folder";
      readonly name: string;
      readonly path: string;
      readonly children: readonly SkillFileNode[];
    };

const place = { name: z.string(), path: z.string() };
const SkillFileNodeSchema: z.ZodType<SkillFileNode> = z.lazy(() =>
  z.discriminatedUnion("type", [
    z.object({ type: z.literal("file"), ...place, size: z.int() }),
    z.object({ type: z.literal("folder"), ...place, children: z.array(SkillFileNodeSchema) }),
  ]),
);

export const SkillDetailSchema = SkillSchema.extend({
  /** These two are from the skill's header. */
  version: z.string().optional(),
  author: z.string().optional(),
  /** The files, with "/" between the parts of each path. */
  files: z.array(SkillFileNodeSchema),
});
export type SkillDetail = z.infer<typeof SkillDetailSchema>;

export const SkillQuerySchema = z.object({ name: SkillNameSchema });

/** A skill or an expert that an organisation shares with its members. */
export const TeamResourceSchema = z.object({
  id: z.string(),
  kind: z.enum(["skill", "expert"]),
  displayName: z.string(),
  description: z.string().catch(""),
  installed: z.boolean().catch(false),
});
export type TeamResource = z.infer<typeof TeamResourceSchema>;

/** With SKILL_EXISTS: the skill that already has the name. */
export const SameNameSkillSchema = SkillSchema.pick({ displayName: true, source: true }).extend({
  author: z.string().optional(),
});
export type SameNameSkill = z.infer<typeof SameNameSkillSchema>;
