/** Real answers of various endpoints, reduced to their peculiarities. */
import { expect, onTestFinished, test, vi } from "vitest";
import type { AgentMessage, AgentToolCall, AgentToolDef, ProtocolName } from "../index.ts";
import type { HttpClient } from "./asking.ts";
import { streamModel } from "./stream-model.ts";

const EVENTS = { headers: { "content-type": "text/event-stream" } };
const stream = (...events: object[]) =>
  new Response(events.map((event) => `data: ${JSON.stringify(event)}\n\n`).join(""), EVENTS);

const delta = (delta: object, finish_reason: string | null = null) => ({ choices: [{ delta, finish_reason }] });
const candidate = (parts: object[], rest: object = {}) => ({ candidates: [{ content: { parts }, ...rest }] });
const piece = (functionCall: object) => candidate([{ functionCall }]);
const block = (index: number, content_block: object) => ({ type: "content_block_start", index, content_block });
const json = (index: number, partial_json: string) => ({
  type: "content_block_delta",
  index,
  delta: { type: "input_json_delta", partial_json },
});
const closed = (index: number) => ({ type: "content_block_stop", index });
const stopped = (stop_reason: string, rest: object = {}) => ({
  type: "message_delta",
  delta: { stop_reason, ...rest },
});

interface Heard {
  text: string;
  thinking: string;
  thoughts: string[];
  calls: Omit<AgentToolCall, "id" | "signature">[];
  error?: string;
}

const ADDRESSES: Record<
  ProtocolName | "responses" | "own" | "inTurns",
  [protocol: ProtocolName, baseUrl: string, model: string]
> = {
  openai: ["openai", "https://models.example/v1", "m"],
  responses: ["openai", "https://api.openai.com/v1", "gpt-5.6-terra"],
  own: ["openai", "http://localhost:1234/v1", "m"],
  inTurns: ["openai", "http://localhost:1234/v1", "devstral-small-2"],
  anthropic: ["anthropic", "https://api.anthropic.com", "claude-sonnet-5"],
  gemini: ["gemini", "https://gemini.example/v1beta", "gemini-3.7-flash"],
};

const fields = { path: { type: "string", maxLength: 8192 }, pattern: { type: "string", pattern: "\\S" } };
const TOOL = { name: "find", description: "", inputSchema: { type: "object", properties: fields } };
const HELLO: AgentMessage = { role: "user", text: "Hello" };

async function ask(
  wire: keyof typeof ADDRESSES,
  http: HttpClient,
  patienceMs?: number,
  messages = [HELLO],
  model = ADDRESSES[wire][2],
  tool: AgentToolDef = TOOL,
) {
  const [protocol, baseUrl] = ADDRESSES[wire];
  const request = { system: "", messages, tools: [tool] };
  const heard: Heard = { text: "", thinking: "", thoughts: [], calls: [] };
  const connection = { protocol, baseUrl, model, apiKey: "key" };
  try {
    for await (const event of streamModel(http, connection, request, new AbortController().signal, { patienceMs })) {
      if (event.type === "delta") heard.text += event.text;
      if (event.type === "thinking") heard.thinking += event.text;
      if (event.type === "thought") heard.thoughts.push(event.thought.text);
      if (event.type === "tool-call") {
        const { id: _, signature: __, ...call } = event.toolCall;
        heard.calls.push(call);
      }
    }
  } catch (error) {
    heard.error = `${error}`;
  }
  return heard;
}

test.each<[name: string, wire: keyof typeof ADDRESSES, answer: () => Response, heard: Partial<Heard>]>([
  [
    "content in parts, thoughts among them",
    "openai",
    () =>
      stream(
        delta({ content: [{ type: "thinking", thinking: [{ type: "text", text: "Hm" }] }] }),
        delta({ content: [{ type: "text", text: "Three" }] }, "stop"),
      ),
    { text: "Three", thinking: "Hm", thoughts: ["Hm"] },
  ],
  [
    "the whole answer once more at its end",
    "openai",
    () =>
      stream(delta({ content: "Paris" }), {
        choices: [{ message: { content: "Paris" }, finish_reason: "stop" }],
      }),
    { text: "Paris" },
  ],
  [
    "parallel calls without an index, whose arguments come later",
    "openai",
    () =>
      stream(
        delta({
          tool_calls: [
            { id: "a", function: { name: "one" } },
            { id: "b", function: { name: "two" } },
          ],
        }),
        delta({ tool_calls: [{ id: "a", function: { arguments: '{"n":1}' } }] }),
        delta({ tool_calls: [{ id: "b", function: { arguments: '{"n":2}' } }] }, "tool_calls"),
      ),
    {
      calls: [
        { name: "one", input: { n: 1 } },
        { name: "two", input: { n: 2 } },
      ],
    },
  ],
  [
    "parallel calls that share an index",
    "openai",
    () =>
      stream(
        delta({ tool_calls: [{ index: 0, id: "a", function: { name: "one", arguments: '{"n":1}' } }] }),
        delta({ tool_calls: [{ index: 0, id: "b", function: { name: "two", arguments: '{"n":2}' } }] }, "tool_calls"),
      ),
    {
      calls: [
        { name: "one", input: { n: 1 } },
        { name: "two", input: { n: 2 } },
      ],
    },
  ],
  [
    "parallel calls without ids",
    "openai",
    () =>
      stream(
        delta({ tool_calls: [{ function: { name: "one", arguments: '{"n":1}' } }] }),
        delta({ tool_calls: [{ function: { name: "one", arguments: '{"n":2}' } }] }, "tool_calls"),
      ),
    {
      calls: [
        { name: "one", input: { n: 1 } },
        { name: "one", input: { n: 2 } },
      ],
    },
  ],
  [
    "a call that is named with each piece of its arguments",
    "openai",
    () =>
      stream(
        delta({ tool_calls: [{ index: 0, id: "a", function: { name: "one", arguments: '{"n"' } }] }),
        delta({ tool_calls: [{ index: 0, id: "a", function: { name: "one", arguments: ":1}" } }] }, "tool_calls"),
      ),
    { calls: [{ name: "one", input: { n: 1 } }] },
  ],
  [
    "arguments behind an empty object, said twice, or written as a text",
    "openai",
    () =>
      stream(
        delta({ tool_calls: [{ index: 0, id: "a", function: { name: "one", arguments: "{}" } }] }),
        delta({ tool_calls: [{ index: 0, function: { arguments: '{"n":' } }] }),
        delta({ tool_calls: [{ index: 0, function: { arguments: "1}" } }] }),
        delta({ tool_calls: [{ index: 0, id: "a", function: { name: "one", arguments: '{"n":1}' } }] }),
        delta({ tool_calls: [{ index: 1, id: "b", function: { name: "two", arguments: '"{\\"n\\":2}"' } }] }),
        delta({}, "tool_calls"),
      ),
    {
      calls: [
        { name: "one", input: { n: 1 } },
        { name: "two", input: { n: 2 } },
      ],
    },
  ],
  [
    "an answer that a proxy has restarted",
    "anthropic",
    () =>
      stream(
        block(0, { type: "thinking", thinking: "First" }),
        closed(0),
        block(1, { type: "tool_use", id: "a", name: "edit", input: {} }),
        json(1, '{"value":"Spa'),
        { type: "message_start", message: { content: [] } },
        block(0, { type: "thinking", thinking: "Second" }),
        closed(0),
        block(1, { type: "tool_use", id: "b", name: "edit", input: {} }),
        json(1, '{"value":"Sparkle"}'),
        closed(1),
        stopped("tool_use"),
      ),
    { thoughts: ["Second"], calls: [{ name: "edit", input: { value: "Sparkle" } }] },
  ],
  [
    "a call whose input is complete in its first event, beside one that the provider has run itself",
    "anthropic",
    () =>
      stream(
        block(0, { type: "server_tool_use", id: "s", name: "web_search", input: { query: "x" } }),
        closed(0),
        block(1, { type: "tool_use", id: "a", name: "edit", input: { value: "whole" } }),
        closed(1),
        stopped("tool_use"),
      ),
    { calls: [{ name: "edit", input: { value: "whole" } }] },
  ],
  [
    "a call whose arguments arrive in pieces with an index",
    "gemini",
    () =>
      stream(
        piece({ name: "read_theme" }),
        piece({ name: "fill", willContinue: true }),
        piece({
          partialArgs: [{ jsonPath: "$.rows[0].name", stringValue: "Li", willContinue: true }],
          willContinue: true,
        }),
        piece({ partialArgs: [{ jsonPath: "$.rows[0].name", stringValue: " Na" }], willContinue: true }),
        piece({ partialArgs: [{ jsonPath: "$.count", numberValue: 2 }], willContinue: true }),
        piece({}),
        candidate([], { finishReason: "STOP" }),
      ),
    {
      calls: [
        { name: "read_theme", input: {} },
        { name: "fill", input: { rows: [{ name: "Li Na" }], count: 2 } },
      ],
    },
  ],
  [
    "a call that the output limit cuts off",
    "openai",
    () =>
      stream(
        delta({ tool_calls: [{ index: 0, id: "a", function: { name: "read", arguments: "{}" } }] }),
        delta(
          { tool_calls: [{ index: 1, id: "b", function: { name: "write", arguments: '{"text":"Long' } }] },
          "length",
        ),
      ),
    {
      calls: [
        { name: "read", input: {} },
        { name: "write", input: {}, truncated: true, inputError: expect.any(String) },
      ],
    },
  ],
  [
    "a call that the output limit cuts off before its arguments",
    "anthropic",
    () => stream(block(0, { type: "tool_use", id: "a", name: "write", input: {} }), closed(0), stopped("max_tokens")),
    { calls: [{ name: "write", input: {}, truncated: true }] },
  ],
  [
    "a stream that doesn't say so, and lacks its last line end",
    "openai",
    () => new Response(`data: ${JSON.stringify(delta({ content: "Hello" }, "stop"))}`),
    { text: "Hello" },
  ],
  [
    "a whole answer that names no reason for its end",
    "openai",
    () => new Response(`data: ${JSON.stringify(delta({ content: "Hello" }))}\n\ndata: [DONE]\n\n`, EVENTS),
    { text: "Hello" },
  ],
  [
    "an event in two lines",
    "openai",
    () =>
      new Response(
        'data: {"choices": [{"delta": {"content": "Hello"},\r\ndata: "finish_reason": "stop"}]}\r\n',
        EVENTS,
      ),
    { text: "Hello" },
  ],
  [
    "half an answer",
    "openai",
    () => new Response(`data: ${JSON.stringify(delta({ content: "Half" }))}\n\ndata: {"choi`, EVENTS),
    { text: "Half", error: expect.stringContaining("connection to the AI provider was lost") },
  ],
  [
    "a context that was full before the answer",
    "own",
    () => stream(delta({ reasoning_content: "Let me" }), delta({ content: "" }, "length")),
    { thoughts: ["Let me"], error: expect.stringContaining("context was full") },
  ],
  [
    "a refusal in words",
    "openai",
    () => stream(delta({ refusal: "I can't " }), delta({ refusal: "help" }), delta({}, "stop")),
    { error: expect.stringContaining("refused to answer (refusal): I can't help") },
  ],
  [
    "a filter in mid-answer",
    "openai",
    () => stream(delta({ content: "So" }), delta({}, "content_filter")),
    { text: "So", error: expect.stringContaining("refused to answer (content_filter)") },
  ],
  [
    "a refusal with its explanation",
    "anthropic",
    () => stream(stopped("refusal", { stop_details: { type: "refusal", explanation: "Against the policy" } })),
    { error: expect.stringContaining("refused to answer (refusal): Against the policy") },
  ],
  [
    "a prompt that is blocked",
    "gemini",
    () => stream({ promptFeedback: { blockReason: "PROHIBITED_CONTENT" } }),
    { error: expect.stringContaining("refused to answer (PROHIBITED_CONTENT)") },
  ],
  [
    "an answer that is stopped for safety",
    "gemini",
    () => stream(candidate([{ text: "So" }]), candidate([], { finishReason: "SAFETY" })),
    { text: "So", error: expect.stringContaining("refused to answer (SAFETY)") },
  ],
  [
    "a refusal of the newer protocol",
    "responses",
    () =>
      stream(
        { type: "response.refusal.delta", delta: "No" },
        { type: "response.completed", response: { status: "completed" } },
      ),
    { error: expect.stringContaining("refused to answer (refusal): No") },
  ],
  [
    "a failure under a status of success",
    "openai",
    () => Response.json({ base_resp: { status_code: 1008, status_msg: "insufficient balance" } }),
    { error: "Error: insufficient balance" },
  ],
  [
    "a gateway's refusal under a status of success",
    "openai",
    () => Response.json({ code: 401, msg: "令牌已过期或验证不正确", success: false }),
    { error: "Error: 令牌已过期或验证不正确" },
  ],
  [
    "plain text in place of an answer",
    "openai",
    () => Response.json({ code: 514, message: "Key is invalid", data: null }),
    { error: "Error: Key is invalid" },
  ],
  [
    "an answer that says of itself that it is one",
    "openai",
    () => stream({ code: 0, message: "Success", ...delta({ content: "Hello" }, "stop") }),
    { text: "Hello" },
  ],
  ["bare words", "openai", () => new Response("Unauthorized"), { error: "Error: Unauthorized" }],
  [
    "bare words in a stream",
    "openai",
    () => new Response("data: Bad gateway\n\n", EVENTS),
    { error: "Error: Bad gateway" },
  ],
  [
    "a login page",
    "openai",
    () => new Response("<script>location = '/login'</script>", { headers: { "content-type": "text/html" } }),
    { error: "Error: A web page came in place of an answer" },
  ],
  [
    "a login page that claims to be a stream",
    "openai",
    () => new Response("\n<!DOCTYPE html>\n<title>Sign in</title>", EVENTS),
    { error: "Error: A web page came in place of an answer" },
  ],
  [
    "a refusal that claims to be a stream",
    "anthropic",
    () => new Response(JSON.stringify({ error: { message: "Bad key" } }), EVENTS),
    { error: "Error: Bad key" },
  ],
  [
    "an answer whose connection breaks",
    "openai",
    () => {
      const said = new TextEncoder().encode(`data: ${JSON.stringify(delta({ content: "Half" }))}\n\n`);
      const body = new ReadableStream({
        start: (pieces) => pieces.enqueue(said),
        pull: (pieces) => pieces.error(Object.assign(new Error("read"), { code: "ECONNRESET" })),
      });
      return new Response(body, EVENTS);
    },
    { text: "Half", error: expect.stringContaining("connection to the AI provider was lost") },
  ],
])("%s", async (_, wire, answer, heard) => {
  expect(await ask(wire, async () => answer(), 0)).toEqual({
    text: "",
    thinking: expect.any(String),
    thoughts: expect.any(Array),
    calls: [],
    ...heard,
  });
});

const refused = (status: number, message: string, headers = {}) =>
  Response.json({ error: { message } }, { status, headers });
const fine = () => stream(delta({ content: "Fine" }, "stop"));

test("a request is repeated after a temporary failure, unless a part of the answer has arrived", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const reset = () => {
    throw new TypeError("fetch failed", { cause: Object.assign(new Error("read"), { code: "ECONNRESET" }) });
  };
  const outcomes = async (...answers: (() => Response)[]) => {
    const left = [...answers];
    let outcome: Heard | undefined;
    void ask("openai", async () => left.shift()?.() ?? fine()).then((heard) => {
      outcome = heard;
    });
    while (!outcome) await vi.advanceTimersByTimeAsync(1000);
    return [outcome.text || outcome.error, answers.length - left.length];
  };
  const busy = () => refused(429, "Slow down", { "retry-after": "40" });
  expect(await outcomes(busy, () => refused(502, "Bad gateway"), reset, fine)).toEqual(["Fine", 4]);
  expect(await outcomes(() => stream({ error: { code: 502, message: "Upstream" } }), fine)).toEqual(["Fine", 2]);
  const outOfCredit = () => refused(429, "You exceeded your current quota");
  expect(await outcomes(outOfCredit, fine)).toEqual([expect.stringContaining("HTTP 429"), 1]);
  const cut = () => refused(500, "No user query found in messages.");
  expect(await outcomes(cut, fine)).toEqual([expect.stringContaining("HTTP 500"), 1]);
  const late = () => refused(429, "Slow down", { "retry-after": "3600" });
  expect(await outcomes(late, fine)).toEqual([expect.stringContaining("Slow down"), 1]);
  const broken = () => new Response(`data: ${JSON.stringify(delta({ content: "Half" }))}\n\n`, EVENTS);
  expect(await outcomes(broken, fine)).toEqual(["Half", 1]);
});

test("a refused request is corrected as the refusal demands, and so are all later ones", async () => {
  const bodies: Record<string, unknown>[] = [];
  const gateway: HttpClient = async (_, { body }) => {
    const sent = JSON.parse(body);
    bodies.push(sent);
    if (sent.max_tokens > 8192) return refused(400, "Range of max_tokens should be [1, 8192]");
    if ("temperature" in sent) return refused(400, "`temperature` is deprecated for this model.");
    if ("stream_options" in sent) return refused(422, "body.stream_options: Extra inputs are not permitted");
    return fine();
  };
  expect((await ask("openai", gateway)).text).toBe("Fine");
  expect(bodies).toHaveLength(4);
  expect((await ask("openai", gateway)).text).toBe("Fine");
  expect(bodies).toHaveLength(5);
  expect(bodies[4]).toMatchObject({ model: "m", max_tokens: 8192, stream: true });
  expect(await ask("openai", async () => refused(400, "No such tool"))).toMatchObject({
    error: "Error: AI provider returned HTTP 400: No such tool",
  });
});

test("the limit of an answer is adjusted to the length of the conversation", async () => {
  const limits: number[] = [];
  const gateway: HttpClient = async (_, { body }) => {
    const { max_tokens } = JSON.parse(body);
    limits.push(max_tokens);
    const total = max_tokens + 1589;
    return total > 32_768
      ? refused(400, `max_total_tokens (${total}) must be less than or equal to max_seq_len (32768)`)
      : fine();
  };
  for (let round = 0; round < 2; round++) await ask("openai", gateway, 0, [HELLO], "small-context");
  expect(limits).toEqual([32_000, 31_179, 32_000, 31_179]);
});

test("an account without streaming gets complete answers", async () => {
  const bodies: Record<string, unknown>[] = [];
  const answer = {
    object: "response",
    status: "completed",
    output: [{ type: "message", content: [{ text: "Fine" }] }],
  };
  const provider: HttpClient = async (_, { body }) => {
    bodies.push(JSON.parse(body));
    if (bodies.at(-1)?.stream) return refused(400, "Your organization must be verified to stream this model.");
    return Response.json(answer);
  };
  expect(await ask("responses", provider)).toMatchObject({ text: "Fine" });
  expect(bodies).toHaveLength(2);
});

test("thoughts are left out if their provider no longer accepts them", async () => {
  const bodies: string[] = [];
  const provider: HttpClient = async (_, { body }) => {
    bodies.push(body);
    const message =
      "messages.1.content.0: Invalid `signature` in `thinking` block. The block is bound to a different one.";
    return body.includes("signature") ? refused(400, message) : stream(block(0, { text: "Fine" }), stopped("end_turn"));
  };
  const asSent = { type: "thinking", thinking: "", signature: "s" };
  const toolCalls = [{ id: "a", name: "open", input: {} }];
  const heard = await ask("anthropic", provider, 0, [
    HELLO,
    { role: "assistant", text: "", toolCalls, thoughts: [{ text: "", asSent }] },
    { role: "tool", results: [{ id: "a", name: "open", output: "Open, with more tools" }] },
  ]);
  expect([heard.text, bodies.length]).toEqual(["Fine", 2]);
  expect(JSON.parse(bodies[1] ?? "").messages[1].content).toEqual([{ type: "tool_use", ...toolCalls[0] }]);
});

test("a local server gets schemas without the keywords that its grammars don't support", async () => {
  const schemas: unknown[] = [];
  const server: HttpClient = async (_, { body }) => {
    schemas.push(JSON.parse(body).tools[0].function.parameters);
    return fine();
  };
  await ask("own", server);
  await ask("openai", server);
  const bare = { path: { type: "string" }, pattern: { type: "string" } };
  expect(schemas).toEqual([{ type: "object", properties: bare }, TOOL.inputSchema]);
});

test("if a tool's schema is too deep for a provider, its deepest fields are omitted", async () => {
  const n = { type: "number" };
  const list = { type: "array", items: n };
  const cell = { type: "object", properties: { n, list }, required: ["n", "list"] };
  const rows = { type: "array", items: cell };
  const sent: unknown[] = [];
  const provider: HttpClient = async (_, { body }) => {
    const { properties } = JSON.parse(body).tools[0].function.parameters;
    sent.push(properties);
    return properties.rows.items.properties.list
      ? refused(400, "not a valid moonshot flavored json schema, details: schema depth exceeds maximum limit of 4")
      : fine();
  };
  const inputSchema = { type: "object", properties: { rows, at: cell } };
  const tool = { name: "fill", description: "", inputSchema };
  for (let round = 0; round < 2; round++) await ask("openai", provider, 0, [HELLO], "kimi-deep", tool);
  const allowed = { rows: { type: "array", items: { type: "object", properties: { n }, required: ["n"] } }, at: cell };
  expect(sent).toEqual([inputSchema.properties, allowed, allowed]);
});

const CALLED: AgentMessage[] = [
  HELLO,
  { role: "assistant", text: "", toolCalls: [{ id: "a", name: "find", input: {} }] },
  { role: "tool", results: [{ id: "a", name: "find", output: "Nothing" }] },
];

test.each([
  "Invalid 'content': 'content' field must be a string or an array of objects.",
  "Invalid request content: Each message must have at least one content element.",
])(
  "a provider that requires a text beside each call gets an empty one, from then on immediately: %s",
  async (message) => {
    const contents: unknown[] = [];
    const server: HttpClient = async (_, { body }) => {
      contents.push(JSON.parse(body).messages[1].content);
      return contents.at(-1) === null ? Response.json({ error: message }, { status: 400 }) : fine();
    };
    for (let round = 0; round < 2; round++) expect((await ask("own", server, 0, CALLED, message)).text).toBe("Fine");
    expect(contents).toEqual([null, "", ""]);
  },
);

test("a call keeps the long id from a gateway, unless the model refuses long ids", async () => {
  const id = `call_1__thought__${"k".repeat(300)}`;
  const messages = JSON.parse(JSON.stringify(CALLED).replaceAll('"id":"a"', `"id":"${id}"`));
  const ids: string[] = [];
  const server: HttpClient = async (_, { body }) => {
    ids.push(JSON.parse(body).messages[2].tool_call_id);
    return fine();
  };
  for (const model of ["gemini-3-pro", "gpt-5"]) await ask("own", server, 0, messages, model);
  expect(ids).toEqual([id, "call00001"]);
});

test("for a model that requires alternating roles, added messages are joined", async () => {
  const image = { base64: "AAAA", mime: "image/png" };
  const added: AgentMessage[] = [
    { role: "user", text: "Only this year" },
    { role: "user", text: "In euros" },
    { role: "user", text: "Like this", images: [image] },
  ];
  let said: object[] = [];
  const server: HttpClient = async (_, { body }) => {
    said = JSON.parse(body).messages;
    return fine();
  };
  await ask("inTurns", server, 0, [...CALLED, ...added]);
  expect(said.slice(3)).toEqual([
    { role: "assistant", content: expect.any(String) },
    {
      role: "user",
      content: [
        { type: "text", text: "Only this year\n\nIn euros" },
        { type: "text", text: "Like this" },
        { type: "image_url", image_url: { url: "data:image/png;base64,AAAA" } },
      ],
    },
  ]);
});

test("if a model's server refuses pictures, the request is repeated without them, and the model gets none later", async () => {
  const refusals: [model: string, refuse: () => Response][] = [
    ["a", () => refused(500, "image input is not supported - hint: you may need to provide the mmproj")],
    ["b", () => Response.json({ error: "Model does not support images. Please use a model that does." })],
    ["c", () => stream({ error: { message: "Model does not support images. Please use a model that does." } })],
  ];
  const seeing: AgentMessage[] = [{ role: "user", text: "See", images: [{ base64: "AAAA", mime: "image/png" }] }];
  for (const [model, refuse] of refusals) {
    const shown: boolean[] = [];
    const server: HttpClient = async (_, { body }) => {
      shown.push(body.includes('"image_url"'));
      return shown.at(-1) ? refuse() : fine();
    };
    for (let round = 0; round < 2; round++) expect((await ask("own", server, 0, seeing, model)).text).toBe("Fine");
    expect(shown).toEqual([true, false, false]);
  }
});

test.each(["openai", "responses"] as const)(
  "over %s, the rest of a tool's description that is too long is sent in another place",
  async (wire) => {
    const description = `Edits the deck.\n${"How to name a page. ".repeat(60)}`;
    const bodies: { tools: unknown[] }[] = [];
    const provider: HttpClient = async (_, { body }) => {
      bodies.push(JSON.parse(body));
      const message =
        "Invalid 'tools[0].function.description': string too long. Expected a string with maximum length 1024, but got a string with length 1216 instead.";
      return JSON.stringify(bodies.at(-1)?.tools).length > 1400
        ? refused(400, message)
        : Response.json({ message: "Over" });
    };
    await ask(wire, provider, 0, [HELLO], "gpt-5.6-wordy", { ...TOOL, description });
    const { tools, ...rest } = bodies[1] ?? { tools: [] };
    expect(JSON.stringify(tools)).toContain("Edits the deck. Your instructions say more.");
    expect(JSON.stringify(rest)).toContain(JSON.stringify(description).slice(1, -1));
  },
);

test("a refusal for another reason than a picture is reported, and an earlier picture doesn't block the thread", async () => {
  const seen: AgentMessage = { role: "user", text: "See", images: [{ base64: "AAAA", mime: "image/png" }] };
  const answer: AgentMessage = { role: "assistant", text: "A chart" };
  const outcome = async (words: string, ...messages: AgentMessage[]) => {
    const server: HttpClient = async (_, { body }) => (body.includes('"image_url"') ? refused(400, words) : fine());
    const { text, error } = await ask("openai", server, 0, messages, words);
    return text || error;
  };
  const censored = "Input data may contain inappropriate content.";
  expect(await outcome("Requests ending with a model turn are not supported.", seen)).toContain("a model turn");
  expect(await outcome("Image input is not enabled", seen)).toBe("Fine");
  expect(await outcome(censored, seen)).toContain("inappropriate");
  expect(await outcome(censored, seen, answer, HELLO)).toBe("Fine");
});

test.each([
  ["gemma-3", "Conversation roles must alternate user/assistant/user/assistant/..."],
  ["hunyuan-turbos", "messages 中 user（tool） 和 assistant 角色需交替出现 (一问一答)，以 user 提问开始"],
])(
  "%s, which gets results of tools as messages of the person, gets them with alternating roles after its server has refused others",
  async (model, error) => {
    const call = (id: string) => ({ id, name: "find", input: {} });
    const messages: AgentMessage[] = [
      HELLO,
      { role: "assistant", text: "", toolCalls: [call("a"), call("b")] },
      { role: "tool", results: ["a", "b"].map((id) => ({ id, name: "find", output: `Of ${id}` })) },
      { role: "user", text: "Only this year" },
    ];
    const said: string[][] = [];
    const server: HttpClient = async (_, { body }) => {
      const sent: { role: string; content: string }[] = JSON.parse(body).messages;
      said.push(sent.flatMap(({ role, content }) => (role === "assistant" ? [] : content)));
      const isInTurns = sent.every(({ role }, index) => (role === "assistant") === (index % 2 === 1));
      return isInTurns
        ? fine()
        : stream({ error: { message: `Error rendering prompt with jinja template: "${error}"` } });
    };
    for (let round = 0; round < 2; round++) expect((await ask("own", server, 0, messages, model)).text).toBe("Fine");
    expect(said).toEqual(Array(3).fill(["Hello", "Of a", "Of b", "Only this year"]));
  },
);

test("if a model accepts a limited number of pictures, it gets the newest ones", async () => {
  const counts: number[] = [];
  const provider: HttpClient = async (_, { body }) => {
    counts.push(body.split('"image_url":').length - 1);
    return (counts.at(-1) ?? 0) > 3 ? refused(400, "At most 3 image(s) may be provided in one request.") : fine();
  };
  const image = { base64: "AAAA", mime: "image/png" };
  const messages: AgentMessage[] = Array.from({ length: 5 }, () => ({ role: "user", text: "See", images: [image] }));
  await ask("own", provider, 0, messages);
  await ask("own", provider, 0, messages);
  expect(counts).toEqual([5, 3, 3]);
});
