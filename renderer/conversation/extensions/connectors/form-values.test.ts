import { expect, test } from "vitest";
import type { McpConnector } from "../../../../shared/conversation/index.ts";
import {
  buildConnectorInput,
  buildConnectorPatch,
  type ConnectorValues,
  emptyRow,
  initialValues,
  validateConnectorForm,
  withToken,
} from "./form-values.ts";

const LOCAL: ConnectorValues = { ...initialValues(), name: "a", command: "npx" };
const REMOTE: ConnectorValues = { ...initialValues(), name: "a", transport: "http", url: "http://a" };
const rows = (count: number) =>
  Array.from({ length: count }, (_, at) => ({ ...emptyRow(), key: `K${at}`, value: "v" }));

test.each<[ConnectorValues, string | undefined]>([
  [{ ...LOCAL, name: " " }, "请输入服务器名称"],
  [{ ...REMOTE, url: " " }, "请输入服务器地址"],
  [{ ...LOCAL, command: "" }, "请输入命令"],
  [{ ...LOCAL, name: "😀".repeat(64) }, undefined],
  [{ ...LOCAL, name: "😀".repeat(65) }, "名称长度必须为 1 到 64 个 Unicode 码点"],
  [{ ...LOCAL, args: "a\n".repeat(65) }, "参数数量不能超过 64 个"],
  [{ ...LOCAL, env: [...rows(32), { ...emptyRow(), value: "v" }] }, undefined],
  [{ ...LOCAL, env: rows(33) }, "环境变量 条目数量不能超过 32 个"],
  [{ ...REMOTE, headers: rows(33) }, "Headers 条目数量不能超过 32 个"],
  [{ ...REMOTE, headers: [emptyRow(), ...rows(2)] }, undefined],
  [{ ...REMOTE, headers: [{ ...emptyRow(), value: "v" }] }, "请求头的键名和值都必须填写"],
  [{ ...REMOTE, headers: [{ ...emptyRow(), key: "K" }] }, "请求头的键名和值都必须填写"],
  [{ ...REMOTE, headers: [...rows(2), { ...emptyRow(), key: " K1", value: "w" }] }, "请求头键名重复：K1"],
  ...["0", "1801", "x", " "].map((timeout): [ConnectorValues, string] => [
    { ...LOCAL, timeout },
    "超时时间范围为 1-1800 秒",
  ]),
  [{ ...LOCAL, timeout: "1.5" }, undefined],
])("%#: the form says %s", (values, problem) => {
  expect(validateConnectorForm(values)).toBe(problem);
});

test("blank fields aren't sent", () => {
  const env = [
    { ...emptyRow(), key: " K ", value: " v " },
    { ...emptyRow(), value: "v" },
  ];
  expect(buildConnectorInput({ ...LOCAL, args: " -y \n\n b c ", env, timeout: "1800" })).toEqual({
    name: "a",
    description: null,
    transport: "stdio",
    timeoutMs: 1_800_000,
    command: "npx",
    args: ["-y", "b c"],
    env: [{ key: "K", value: " v ", sensitive: true }],
  });
  expect(buildConnectorInput(REMOTE)).not.toHaveProperty("headers");
});

test("a token goes into its header, with the scheme that servers expect", () => {
  const tokenOf = (typed: string, headers = REMOTE.headers) => {
    const input = buildConnectorInput({ ...REMOTE, headers: withToken(headers, typed) });
    return "headers" in input ? input.headers : undefined;
  };
  const sent = (value: string) => [{ key: "Authorization", value, sensitive: true }];
  expect(tokenOf(" tk-1 ")).toEqual(sent("Bearer tk-1"));
  expect(tokenOf("Basic dTpw")).toEqual(sent("Basic dTpw"));
  expect(tokenOf("")).toBeUndefined();
  expect(tokenOf("", withToken([], "tk-1"))).toBeUndefined();
});

test.each([
  ["node /srv/库存.mjs", "node", ["/srv/库存.mjs"]],
  ['npx -y "@a/b c" --name="d e"', "npx", ["-y", "@a/b c", "--name=d e"]],
  ["C:\\Program Files\\nodejs\\node.exe D:\\a.mjs", "C:\\Program Files\\nodejs\\node.exe", ["D:\\a.mjs"]],
  ['"C:\\Program Files\\nodejs\\node.exe" a.mjs', "C:\\Program Files\\nodejs\\node.exe", ["a.mjs"]],
  ["/Applications/My Tools/serve", "/Applications/My Tools/serve", []],
])("of the line %s, the command is %s", (line, command, args) => {
  const input = buildConnectorInput({ ...LOCAL, command: line, args: "--more" });
  expect(input).toMatchObject({ command, args: [...args, "--more"] });
});

test.each([
  [
    '-y @a/files "/srv/My Files" C:\\docs\n/srv/Our Files\n--root=/srv/Old Files',
    ["-y", "@a/files", "/srv/My Files", "C:\\docs", "/srv/Our Files", "--root=/srv/Old Files"],
  ],
  ["run server.py --name 'my agent' ''", ["run", "server.py", "--name", "my agent"]],
  ["C:\\My Tools\\serve.js --port 3000", ["C:\\My Tools\\serve.js", "--port", "3000"]],
  ["say\nmy agent", ["say", "my agent"]],
  ['"my agent"', ["my agent"]],
])("arguments can be in separate lines, or in one line as on a command line: %j", (typed, args) => {
  expect(buildConnectorInput({ ...LOCAL, args: typed })).toMatchObject({ args });
});

test("a change only contains different fields, and no secret unless it was typed again", () => {
  const before: McpConnector = {
    id: "1",
    type: "custom",
    name: "a",
    description: "b",
    transport: "stdio",
    iconUrl: "",
    customIcon: false,
    timeoutMs: 60_000,
    command: "npx",
    args: ["-y", "-e 1 + 1", '"a"'],
    env: [{ key: "TOKEN", sensitive: true }],
    url: null,
    headers: [],
    status: "connected",
    statusMessage: null,
    lastCheckedAt: 1,
    toolCount: 1,
    createdAt: 1,
    updatedAt: 1,
    enabled: true,
    credentialState: "kept",
  };
  const values = initialValues(before);
  expect(buildConnectorPatch(values, before)).toEqual({});
  const withOne = { ...before, args: ["my agent"] };
  expect(buildConnectorPatch(initialValues(withOne), withOne)).toEqual({});
  const [token = emptyRow()] = values.env;
  const patchOf = (change: Partial<ConnectorValues>) => buildConnectorPatch({ ...values, ...change }, before);
  expect(patchOf({ env: [], description: "" })).toEqual({ env: [], description: null });
  expect(patchOf({ env: [{ ...token, value: "new" }] })).toEqual({
    env: [{ key: "TOKEN", value: "new", sensitive: true }],
  });
  expect(patchOf({ env: [{ ...token, key: "KEY" }] })).toEqual({ env: [{ key: "KEY", sensitive: true }] });
  expect(patchOf({ env: [{ ...token, sensitive: false }] })).toEqual({ env: [{ key: "TOKEN", sensitive: false }] });
  expect(patchOf({ transport: "http", url: "http://a", timeout: "5" })).toEqual({
    transport: "http",
    timeoutMs: 5000,
    url: "http://a",
    headers: [],
  });
});
