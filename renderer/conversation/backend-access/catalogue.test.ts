import { expect, test } from "vitest";
import { createCatalogue } from "./catalogue.ts";

/** A list whose backend answers when the test says so. */
function slowCatalogue() {
  const answers: ((content: { chosen: string; names: string[] }) => void)[] = [];
  const catalogue = createCatalogue(
    () => new Promise<{ chosen: string; names: string[] }>((answer) => answers.push(answer)),
    { chosen: "", names: [] },
  );
  return { ...catalogue, answers, shown: () => catalogue.useCatalogue.getState() };
}

test.each([
  { outcome: "is stored", chosen: "large" },
  { outcome: "is refused", chosen: "small", refusal: new Error("No such model") },
])("answers without the new choice are ignored until it $outcome", async ({ chosen, refusal }) => {
  const { load, change, answers, shown } = slowCatalogue();
  const before = { chosen: "small", names: ["small", "large"] };
  const loaded = load();
  answers.shift()!(before);
  await loaded;

  let settle = () => {};
  const stored = new Promise<void>((resolve, reject) => {
    settle = () => (refusal ? reject(refusal) : resolve());
  });
  const earlier = load();
  const changed = change(
    () => ({ chosen: "large" }),
    () => stored,
  ).catch((error) => error);
  const during = load();
  for (const answer of answers.splice(0)) answer(before);
  await Promise.all([earlier, during]);
  expect(shown()).toEqual({ ...before, chosen: "large", status: "ready" });

  const late = load();
  settle();
  expect(await changed).toBe(refusal);
  answers.shift()!(before);
  await late;
  expect(shown()).toMatchObject({ chosen });
  answers.shift()!({ chosen, names: ["small", "large", "new"] });
  await expect.poll(shown).toMatchObject({ chosen, names: ["small", "large", "new"] });
});
