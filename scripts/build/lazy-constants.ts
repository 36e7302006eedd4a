/**
 * Creates constants when they are first used. A bridge script runs before everything else in its page, and needs only a
 * few of the contracts' schemas before the first click. This applies to constants whose creation is marked as free of
 * side effects: `droppableConstants` marks ours, and Zod marks its own.
 */
import { type Plugin, transformWithOxc } from "vite";

const MADE_ONCE = `function made_once(make) {
  let made;
  return () => {
    if (make) made = make();
    make = undefined;
    return made;
  };
}`;

export const lazyConstants: Plugin = {
  name: "lazy-constants",
  renderChunk(code, { fileName }) {
    // The whole script is inside one function, which is called at once.
    const [script] = this.parse(code).body;
    const call = script?.type === "ExpressionStatement" ? script.expression : undefined;
    const body = call?.type === "CallExpression" && call.callee.type === "FunctionExpression" && call.callee.body;
    if (!body) throw new Error(`${fileName} is not a function that is called at once`);

    const uses: Record<string, string> = {};
    let lazy = code;
    const constants = body.body.flatMap((each) => (each.type === "VariableDeclaration" ? each.declarations : []));
    for (const { id, init } of constants.toReversed()) {
      if (id.type !== "Identifier" || !init || !code.slice(id.end, init.start).includes("__PURE__")) continue;
      uses[id.name] = `get_${id.name}()`;
      const getter = `get_${id.name} = made_once(() => (${code.slice(init.start, init.end)}))`;
      lazy = lazy.slice(0, id.start) + getter + lazy.slice(init.end);
    }
    lazy = lazy.slice(0, body.start + 1) + MADE_ONCE + lazy.slice(body.start + 1);
    // The constants aren't declared any more, and only undeclared names are replaced. So a parameter with the same name
    // isn't changed.
    return transformWithOxc(lazy, fileName, { define: uses, sourcemap: false });
  },
};
