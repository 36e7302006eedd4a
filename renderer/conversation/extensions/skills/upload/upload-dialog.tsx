import { type DragEvent, useRef, useState } from "react";
import {
  isSkillName,
  readFrontMatterField,
  SKILL_DOCUMENT,
  SKILL_NAME_MAX_LENGTH,
  splitFrontMatter,
} from "../../../../../shared/conversation/index.ts";
import { fileNameOf, formatFileSize, stemOf, sumOf } from "../../../../../shared/index.ts";
import {
  Button,
  confirm,
  Dialog,
  EmptyState,
  Field,
  Icon,
  showDialog,
  TextInput,
  toast,
} from "../../../../ui-kit/index.ts";
import { BackendError, callBackend } from "../../../backend-access/index.ts";
import { AlertBar, reportErrorToast } from "../../../notices/index.ts";
import { SkillCodeViewer } from "../skill-files.tsx";
import { skillCatalogue } from "../skill-store.ts";
import { t as skills } from "../texts.ts";
import { droppedFiles, type ImportMethod, importSelectedSkillFiles, type PickedFile } from "./intake.ts";
import { uploadConflictDialog } from "./name-conflict.ts";
import { SecurityScanFailureCard } from "./scan-failure.tsx";
import type { SkillUploadFile } from "./skill-files.ts";
import { t } from "./texts.ts";
import styles from "./upload.module.css";

interface PreparedSkill {
  readonly files: readonly SkillUploadFile[];
  readonly description: string;
  readonly author: string;
}

/** Reads the skill's header, and suggests a name. */
export function prepare(
  files: readonly SkillUploadFile[],
  pickedName: string,
): PreparedSkill & { readonly name: string } {
  const document = files.find(({ path }) => path.split("/").at(-1) === SKILL_DOCUMENT && path.split("/").length <= 2);
  const { header } = splitFrontMatter(new TextDecoder().decode(document?.content));
  const [folder = ""] = document?.path.split("/").slice(0, -1) ?? [];
  const stem = stemOf(pickedName);
  const name = readFrontMatterField(header, "name") || folder || (/^(skill|readme)$/i.test(stem) ? "" : stem);
  return {
    files,
    name,
    description: readFrontMatterField(header, "description"),
    author: readFrontMatterField(header, "author"),
  };
}

function DropZone({ onPick }: { readonly onPick: (files: readonly PickedFile[], method: "file" | "folder") => void }) {
  const fileInput = useRef<HTMLInputElement>(null);
  const folderInput = useRef<HTMLInputElement>(null);
  const [isOver, setOver] = useState(false);
  function take(input: HTMLInputElement, method: "file" | "folder") {
    const files = Array.from(input.files ?? [], (file) => ({ file, path: file.webkitRelativePath || file.name }));
    // Resets the field, so that the same files can be picked again.
    input.value = "";
    if (files.length > 0) onPick(files, method);
  }
  async function drop(event: DragEvent) {
    event.preventDefault();
    setOver(false);
    const path = Array.from(event.dataTransfer.files, ({ name }) => name).join("、");
    try {
      const { files, hasFolder } = await droppedFiles(event.dataTransfer.items);
      onPick(files, hasFolder ? "folder" : "file");
    } catch {
      toast(t.unreadable({ path }), { tone: "error" });
    }
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the buttons in it do the same
    <div
      className={styles.zone}
      data-over={isOver}
      onDragOver={(event) => {
        event.preventDefault();
        setOver(true);
      }}
      onDragLeave={() => setOver(false)}
      onDrop={drop}
    >
      <Icon name="upload" size={24} />
      <strong>{t.drop()}</strong>
      <span>{t.dropHint()}</span>
      <div className={styles.picks}>
        <Button icon="fileText" onClick={() => fileInput.current?.click()}>
          {t.pickFile()}
        </Button>
        <Button icon="folder" onClick={() => folderInput.current?.click()}>
          {t.pickFolder()}
        </Button>
      </div>
      <span>{t.noneYet()}</span>
      <input
        ref={fileInput}
        type="file"
        multiple
        hidden
        accept=".md,.markdown,.zip,.skill"
        onChange={({ target }) => take(target, "file")}
      />
      <input
        ref={folderInput}
        type="file"
        hidden
        webkitdirectory=""
        onChange={({ target }) => take(target, "folder")}
      />
    </div>
  );
}

function textOf({ content }: SkillUploadFile): string | undefined {
  try {
    return content.includes(0) ? undefined : new TextDecoder("utf-8", { fatal: true }).decode(content);
  } catch {
    return undefined;
  }
}

/** Shows a file of the skill, so that people can read what they are about to add. */
function lookAt(file: SkillUploadFile): void {
  const text = textOf(file);
  void showDialog((close) => (
    <Dialog title={file.path} width={760} onClose={close} closesOnBackdrop>
      <div className={styles.look}>
        {text?.trim() ? (
          <SkillCodeViewer content={text} fileName={fileNameOf(file.path)} />
        ) : (
          <EmptyState icon="fileText" title={text === undefined ? skills.notText() : skills.emptyFile()} />
        )}
      </div>
    </Dialog>
  ));
}

const METHOD_ICONS = { file: "fileText", folder: "folder", archive: "fileArchive" } as const;

interface PreviewProps {
  readonly skill: PreparedSkill;
  readonly method: ImportMethod;
  readonly onPickAgain: () => void;
}

function Preview({ skill: { files, description }, method, onPickAgain }: PreviewProps) {
  const size = formatFileSize(sumOf(files.map((file) => file.size)));
  return (
    <>
      <Field label={t.description()}>
        <p className={styles.description}>{description || t.noDescription()}</p>
      </Field>
      <Field label={t.content()}>
        <div className={styles.content}>
          <div className={styles.count}>
            <Icon name={METHOD_ICONS[method]} />
            <span>{t.fileCount({ n: files.length, size })}</span>
            <Button variant="link" onClick={onPickAgain}>
              {t.pickAgain()}
            </Button>
          </div>
          <ul aria-label={t.content()}>
            {files.map((file) => (
              <li key={file.path}>
                <button type="button" data-link="quiet" title={t.look()} onClick={() => lookAt(file)}>
                  {file.path}
                </button>
              </li>
            ))}
          </ul>
        </div>
      </Field>
    </>
  );
}

/** The risks that the person has accepted when they were asked. */
interface InstallConsent {
  readonly replace?: "true";
  readonly skipScan?: "true";
}

interface UploadSkillProps {
  readonly onClose: () => void;
  /** The files of a given skill. The person then doesn't choose any. */
  readonly given?: readonly SkillUploadFile[];
}

/** Adds a skill from files. */
export function UploadSkillModal({ onClose, given }: UploadSkillProps) {
  const [first] = useState(() => given && prepare(given, ""));
  const [skill, setSkill] = useState<PreparedSkill | undefined>(first);
  const [name, setName] = useState(first?.name ?? "");
  const [method, setImportMethod] = useState<ImportMethod>(given ? "folder" : "file");
  const [isInstalling, setInstalling] = useState(false);
  const [unscanned, setUnscanned] = useState<InstallConsent>();
  const nameInput = useRef<HTMLInputElement>(null);

  const pick = (files: readonly PickedFile[], from: "file" | "folder") =>
    importSelectedSkillFiles(files, from, {
      showToast: (tone, text) => toast(text, { tone }),
      setImportMethod,
      syncUploadState(read, pickedName) {
        const prepared = prepare(read, pickedName);
        setSkill(prepared);
        setName(prepared.name);
      },
    });

  async function send(prepared: PreparedSkill, consent: InstallConsent = {}): Promise<void> {
    const { files, author } = prepared;
    const body = Object.fromEntries(files.map(({ path, content }) => [path, new File([content], "file")]));
    try {
      const { displayName } = await callBackend("installSkill", { query: { name, ...consent }, body });
      await skillCatalogue.load();
      toast(t.installed({ name: displayName }), { tone: "success" });
      onClose();
    } catch (error) {
      if (error instanceof BackendError && error.code === "SKILL_SCAN_FAILED") return setUnscanned(consent);
      const existing = error instanceof BackendError ? error.refusal?.sameName : undefined;
      if (!existing) return reportErrorToast(error, { fallbackTitle: t.installFailed() });
      const { color, ...question } = uploadConflictDialog(existing, author);
      if (await confirm({ ...question, danger: color === "danger" }))
        return send(prepared, { ...consent, replace: "true" });
      nameInput.current?.select();
    }
  }
  async function install(prepared: PreparedSkill, consent?: InstallConsent) {
    setInstalling(true);
    await send(prepared, consent);
    setInstalling(false);
  }

  const isNamed = isSkillName(name);
  if (skill && unscanned) {
    return (
      <Dialog title={t.title()} width={480}>
        <SecurityScanFailureCard
          isInstalling={isInstalling}
          onCancel={() => setUnscanned(undefined)}
          onSkip={() => install(skill, { ...unscanned, skipScan: "true" })}
        />
      </Dialog>
    );
  }
  return (
    <Dialog
      title={t.title()}
      width={560}
      onClose={isInstalling ? undefined : onClose}
      onSubmit={skill && (() => install(skill))}
      submitLabel={t.install()}
      submitDisabled={!isNamed}
      busy={isInstalling}
    >
      <AlertBar closable={false}>{t.what()}</AlertBar>
      {skill ? (
        <>
          <Field label={t.name()} hint={t.nameHint()} error={isNamed ? undefined : t.nameInvalid()}>
            <TextInput ref={nameInput} value={name} maxLength={SKILL_NAME_MAX_LENGTH} onValueChange={setName} />
          </Field>
          <Preview skill={skill} method={method} onPickAgain={() => setSkill(undefined)} />
        </>
      ) : (
        <DropZone onPick={pick} />
      )}
    </Dialog>
  );
}
