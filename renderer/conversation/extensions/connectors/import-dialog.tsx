import { useState } from "react";
import { MCP_CONNECTOR_ERROR_MESSAGES as TEXTS } from "../../../../shared/conversation/index.ts";
import { parsedJson } from "../../../../shared/index.ts";
import { Dialog, Field, TextArea, toast } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { describeError } from "../../notices/index.ts";
import { loadConnectors } from "./connector-store.ts";
import styles from "./connectors.module.css";
import { t } from "./texts.ts";

const EXAMPLE = `{
  "mcpServers": {
    "filesystem": {
      "command": "npx",
      "args": ["-y", "@modelcontextprotocol/server-filesystem", "/Users/me/Documents"]
    }
  }
}`;

function problemIn(config: string): string | undefined {
  if (!config.trim()) return TEXTS.bulkImportConfigRequired;
  return parsedJson(config) === undefined ? TEXTS.bulkImportConfigParseError : undefined;
}

export function ImportDialog({ onClose }: { readonly onClose: () => void }) {
  const [config, setConfig] = useState("");
  const [problem, setProblem] = useState<string>();
  const [isImporting, setImporting] = useState(false);
  async function submit() {
    const found = problemIn(config);
    setProblem(found);
    if (found) return;
    setImporting(true);
    try {
      const added = await callBackend("importConnectors", { body: { config } });
      await loadConnectors();
      const failed = added.filter(({ status }) => status === "connection_failed").length;
      const title = t.imported({ count: added.length });
      if (failed > 0) toast(t.importedFailures({ count: failed }), { tone: "warning", title });
      else toast(title, { tone: "success" });
      onClose();
    } catch (error) {
      setProblem(describeError(error, { fallbackMessage: t.importFailed() }).message);
    } finally {
      setImporting(false);
    }
  }
  return (
    <Dialog
      title={t.importTitle()}
      description={t.importText()}
      width={600}
      busy={isImporting}
      submitLabel={t.importSubmit()}
      onSubmit={submit}
      isChanged={config.trim() !== ""}
      onClose={onClose}
    >
      <Field label={t.json()} {...(problem && { error: problem })}>
        <TextArea
          rows={14}
          spellCheck={false}
          placeholder={EXAMPLE}
          className={styles.code}
          value={config}
          onValueChange={(text) => {
            setConfig(text);
            setProblem(undefined);
          }}
        />
      </Field>
    </Dialog>
  );
}
