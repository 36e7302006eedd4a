import { expect, test } from "vitest";
import { inferJoinTemplate, type JoinExample, joinedBy } from "./join-template.ts";

const example = (output: string, ...source: string[]): JoinExample => ({ source, output });

test.each<[string, readonly JoinExample[], string | undefined]>([
  ["names with a blank between", [example("Ann Lee", "Ann", "Lee"), example("Bob Kay", "Bob", "Kay")], "Eve Day"],
  ["the longer of two that fit", [example("北京市（北京）", "北京", "北京市")], "Day（Eve）"],
  ["blanks around a source", [example("Lee, Ann", " Ann", "Lee ")], "Day, Eve"],
  ["an example that doesn't follow", [example("Ann Lee", "Ann", "Lee"), example("Kay Bob", "Bob", "Kay")], undefined],
  ["a source of one letter", [example("A-1", "A", "1")], undefined],
  ["nothing", [example("", "Ann")], undefined],
])("a template is derived from %s", (_, examples, joined) => {
  const template = inferJoinTemplate(examples);
  expect(template && joinedBy(template, ["Eve", "Day"])).toBe(joined);
});
