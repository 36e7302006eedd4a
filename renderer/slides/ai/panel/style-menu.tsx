/** The style that generated slides follow: a description in words, kept under a name for other decks too. */
import { useState } from "react";
import { errorMessage } from "../../../../shared/index.ts";
import {
  Button,
  Dialog,
  defineMessages,
  Field,
  Icon,
  Popover,
  showDialog,
  TextArea,
  TextInput,
} from "../../../ui-kit/index.ts";
import { api, reportFailure } from "../../editor/index.ts";
import { type DeckStyle, useAi } from "../store.ts";
import styles from "./panel.module.css";

const t = defineMessages({
  style: ["风格", "Style"],
  heading: ["新幻灯片的风格", "Style of new slides"],
  none: ["跟随当前文稿", "Follow this presentation"],
  create: ["新建风格…", "New Style…"],
  edit: ["编辑所选风格…", "Edit This Style…"],
  name: ["名称", "Name"],
  sameName: ["将替换已有的同名风格。", "This replaces the style of the same name."],
  badName: ['名称不能包含 \\ / : * ? " < > |', "A name can't hold \\ / : * ? \" < > |"],
  description: ["风格描述", "Description"],
  example: [
    "例如：深蓝底色，白色粗体标题，橙色强调；每页不超过三个要点。",
    "For example: navy background, bold white titles, orange accents; at most three points a slide.",
  ],
  save: ["保存", "Save"],
});

async function choose(name: string | null): Promise<void> {
  if (name === null) return useAi.setState({ style: null });
  const { styleSkill, topic = "", error } = await api.loadStyleTemplate(name);
  if (!styleSkill) throw new Error(error);
  useAi.setState({ style: { name, topic, styleSkill } });
}

export function StyleMenu() {
  const style = useAi((state) => state.style);
  const [names, setNames] = useState<readonly string[]>([]);
  const list = () => api.listStyleTemplates().then((all) => setNames(all.map(({ name }) => name)), reportFailure);
  const compose = (from?: DeckStyle) => showDialog((close) => <StyleDialog from={from} taken={names} close={close} />);
  const trigger = (
    <Button variant="ghost" icon="palette" className={styles.styleButton}>
      <span className={styles.clipped}>{style?.name ?? t.style()}</span>
    </Button>
  );
  return (
    <Popover
      label={t.heading()}
      trigger={trigger}
      side="top"
      data-density="compact"
      onOpenChange={(open) => open && list()}
    >
      {(close) => {
        const then = (action: () => Promise<void>) => () => {
          close();
          action().catch(reportFailure);
        };
        return (
          <div className={styles.menu}>
            <h3>{t.heading()}</h3>
            <div className={styles.choices}>
              {[null, ...names].map((name) => {
                const isChosen = name === (style?.name ?? null);
                return (
                  <button
                    key={name ?? ""}
                    type="button"
                    className={styles.choice}
                    aria-current={isChosen}
                    onClick={then(() => choose(name))}
                  >
                    <Icon name={isChosen ? "check" : "palette"} />
                    <span className={styles.clipped}>{name ?? t.none()}</span>
                  </button>
                );
              })}
            </div>
            <div className={styles.actions}>
              <Button onClick={then(() => compose())}>{t.create()}</Button>
              {style && <Button onClick={then(() => compose(style))}>{t.edit()}</Button>}
            </div>
          </div>
        );
      }}
    </Popover>
  );
}

interface StyleDialogProps {
  readonly from: DeckStyle | undefined;
  readonly taken: readonly string[];
  readonly close: () => void;
}

function StyleDialog({ from, taken, close }: StyleDialogProps) {
  const [typedName, setName] = useState(from?.name ?? "");
  const [styleSkill, setStyleSkill] = useState(from?.styleSkill ?? "");
  const [error, setError] = useState("");
  const name = typedName.trim().normalize("NFC");
  async function save() {
    if (/[\\/:*?"<>|]/.test(name)) return setError(t.badName());
    const topic = from?.topic ?? name;
    const saved = await api.saveStyleTemplate(name, { topic, styleSkill, createdAt: new Date().toISOString() });
    if (!saved.ok) throw new Error(saved.error);
    useAi.setState({ style: { name, topic, styleSkill } });
    close();
  }
  return (
    <Dialog
      title={t.heading()}
      submitLabel={t.save()}
      submitDisabled={!name || !styleSkill.trim()}
      onSubmit={() => save().catch((failure) => setError(errorMessage(failure)))}
      onClose={close}
    >
      <Field label={t.name()} error={error} hint={name !== from?.name && taken.includes(name) && t.sameName()}>
        <TextInput value={typedName} maxLength={64} onValueChange={setName} />
      </Field>
      <Field label={t.description()}>
        <TextArea rows={6} placeholder={t.example()} value={styleSkill} onValueChange={setStyleSkill} />
      </Field>
    </Dialog>
  );
}
