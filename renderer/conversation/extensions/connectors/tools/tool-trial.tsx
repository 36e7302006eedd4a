import { useEffect, useMemo, useRef, useState } from "react";
import type { ConnectorTool } from "../../../../../shared/conversation/index.ts";
import { CodeView } from "../../../../previews/index.ts";
import { Button, Field, Tag, TextArea } from "../../../../ui-kit/index.ts";
import { callBackend } from "../../../backend-access/index.ts";
import { AlertBar, describeError } from "../../../notices/index.ts";
import { ArgumentField } from "./argument-fields.tsx";
import { buildDebugForm, collectDebugArguments, type DebugForm } from "./debug-form.ts";
import { shownResult } from "./shown-result.ts";
import { t } from "./texts.ts";
import styles from "./tools.module.css";

function DebugResultView({ result }: { readonly result: unknown }) {
  const { json, pictures } = useMemo(() => shownResult(result), [result]);
  return (
    <>
      {pictures.map((address) => (
        <img key={address} src={address} alt={t.result()} className={styles.picture} />
      ))}
      <section aria-label={t.result()} className={styles.result}>
        <CodeView name="result.json" label={t.resultLabel()} text={json} />
      </section>
    </>
  );
}

interface Entries {
  readonly texts: Readonly<Record<string, string>>;
  /** The chosen type for each field that has several. */
  readonly variants: Readonly<Record<string, number>>;
  readonly json: string;
}

function initialEntries({ fields, initialJson }: DebugForm): Entries {
  return {
    texts: Object.fromEntries(fields.map(({ name, initialValue }) => [name, initialValue])),
    variants: Object.fromEntries(fields.map(({ name, initialVariantIndex = 0 }) => [name, initialVariantIndex])),
    json: initialJson,
  };
}

/** Lets the person call a connector's tool by hand. */
export function ToolTrial({ connectorId, tool }: { readonly connectorId: string; readonly tool: ConnectorTool }) {
  const [form] = useState(() => buildDebugForm(tool.inputSchema));
  const [entries, setEntries] = useState(() => initialEntries(form));
  const [errors, setErrors] = useState<Readonly<Record<string, string>>>({});
  const [running, setRunning] = useState<AbortController>();
  const [outcome, setOutcome] = useState<{ readonly result: unknown } | { readonly failure: string }>();
  const current = useRef<AbortController>(undefined);
  useEffect(() => () => current.current?.abort(), []);

  const { texts, variants, json } = entries;
  const write = (name: string, text: string) => setEntries({ ...entries, texts: { ...texts, [name]: text } });

  async function run() {
    const chosen = form.fields.map((field) => field.variants?.[variants[field.name] ?? 0] ?? field);
    const collected = collectDebugArguments({ ...form, fields: chosen }, texts, json);
    setErrors(collected.errors);
    if (!("arguments" in collected)) return;
    const attempt = new AbortController();
    current.current = attempt;
    setRunning(attempt);
    setOutcome(undefined);
    try {
      const request = { params: { id: connectorId }, body: { tool: tool.name, arguments: collected.arguments } };
      const { result } = await callBackend("debugConnectorTool", request, { signal: attempt.signal });
      setOutcome({ result });
    } catch (error) {
      if (!attempt.signal.aborted) setOutcome({ failure: describeError(error).message });
    } finally {
      setRunning(undefined);
    }
  }

  return (
    <div className={styles.trial}>
      <header>
        <h3>{tool.name}</h3>
        {tool.readOnly && <Tag color="green">{t.readOnly()}</Tag>}
      </header>
      {tool.description && <p className={styles.about}>{tool.description}</p>}
      {form.mode === "json" ? (
        <Field label={t.arguments()} {...(errors.$root && { error: errors.$root })}>
          <TextArea
            rows={8}
            spellCheck={false}
            className={styles.code}
            value={json}
            onValueChange={(json) => setEntries({ ...entries, json })}
          />
        </Field>
      ) : (
        form.fields.map((field) => (
          <ArgumentField
            key={field.name}
            field={field}
            text={texts[field.name] ?? ""}
            error={errors[field.name]}
            variantIndex={variants[field.name] ?? 0}
            onChange={(text) => write(field.name, text)}
            onEnter={() => !running && run()}
            onVariant={(index) =>
              setEntries({
                ...entries,
                texts: { ...texts, [field.name]: field.variants?.[index]?.initialValue ?? "" },
                variants: { ...variants, [field.name]: index },
              })
            }
          />
        ))
      )}
      {form.mode === "fields" && form.fields.length === 0 && <p className={styles.about}>{t.noArguments()}</p>}
      <div className={styles.start}>
        {running ? (
          <Button icon="stop" onClick={() => running.abort()}>
            {t.stop()}
          </Button>
        ) : (
          <Button variant="primary" icon="play" onClick={run}>
            {t.run()}
          </Button>
        )}
        {!tool.readOnly && <span>{t.risk()}</span>}
      </div>
      {outcome && "failure" in outcome && (
        <AlertBar mode="error">
          {t.callFailed()}：{outcome.failure}
        </AlertBar>
      )}
      {outcome && "result" in outcome && <DebugResultView result={outcome.result} />}
    </div>
  );
}
