/** Projects group the conversations of several presentations. Choosing one moves this presentation's there. */
import { useState } from "react";
import type { ChatProject } from "../../../../pptx-runtime/contract/index.ts";
import { errorMessage } from "../../../../shared/index.ts";
import { Button, defineMessages, Icon, IconButton, Popover, TextInput } from "../../../ui-kit/index.ts";
import { projects as store } from "../../editor/index.ts";
import { useAi } from "../store.ts";
import styles from "./panel.module.css";

const t = defineMessages({
  menu: ["AI 对话项目", "AI conversation projects"],
  projects: ["项目", "Projects"],
  standard: ["默认项目", "Default Project"],
  file: ["1 个文件", "1 file"],
  files: ["{count} 个文件", "{count} files"],
  name: ["新项目名称", "New project name"],
  placeholder: ["新项目", "New project"],
  add: ["添加", "Add"],
});

interface ProjectMenuProps {
  readonly open: boolean;
  readonly projects: readonly ChatProject[];
  readonly activeProjectId: string | undefined;
  readonly busy: boolean;
  readonly newProjectName: string;
  readonly error: string;
  readonly onNameChange: (name: string) => void;
  readonly onCreate: () => void;
  readonly onSelect: (id: string) => void;
}

function ProjectMenu(props: ProjectMenuProps) {
  const { open, projects, activeProjectId, busy, newProjectName, error, onNameChange, onCreate, onSelect } = props;
  if (!open) return null;
  return (
    <div className={styles.menu}>
      <h3>{t.projects()}</h3>
      <div className={styles.choices}>
        {projects.map(({ id, name, isDefault, fileCount: count }) => (
          <button
            key={id}
            type="button"
            className={styles.choice}
            aria-current={id === activeProjectId}
            disabled={busy || id === activeProjectId}
            onClick={() => onSelect(id)}
          >
            <Icon name={id === activeProjectId ? "check" : "folder"} />
            <span className={styles.clipped}>{isDefault ? t.standard() : name}</span>
            <span className={styles.note}>{count === 1 ? t.file() : t.files({ count })}</span>
          </button>
        ))}
      </div>
      <form
        className={styles.row}
        onSubmit={(event) => {
          event.preventDefault();
          onCreate();
        }}
      >
        <TextInput
          label={t.name()}
          placeholder={t.placeholder()}
          className={styles.grow}
          maxLength={120}
          disabled={busy}
          value={newProjectName}
          onValueChange={onNameChange}
        />
        <Button type="submit" disabled={busy || !newProjectName.trim()}>
          {t.add()}
        </Button>
      </form>
      {error && (
        <div role="alert" className={styles.errorText}>
          {error}
        </div>
      )}
    </div>
  );
}

export function ProjectsButton() {
  const activeProjectId = useAi((state) => state.chat?.projectId);
  const [open, setOpen] = useState(false);
  const [projects, setProjects] = useState<readonly ChatProject[]>([]);
  const [name, setName] = useState("");
  const [{ busy, error }, setWork] = useState({ busy: false, error: "" });

  async function listAfter(work?: () => Promise<void>) {
    setWork({ busy: Boolean(work), error: "" });
    try {
      await work?.();
      setProjects(await store.listProjects());
      setWork({ busy: false, error: "" });
    } catch (failure) {
      setWork({ busy: false, error: errorMessage(failure) });
    }
  }
  async function moveTo(projectId: string) {
    await store.moveFile({ projectId });
    useAi.setState({ chat: await store.resolveChat() });
  }
  async function create() {
    await moveTo((await store.createProject({ name: name.trim() })).id);
    setName("");
  }
  function toggle(isOpen: boolean) {
    setOpen(isOpen);
    if (isOpen) void listAfter();
  }

  const trigger = <IconButton icon="folder" size="sm" label={t.projects()} />;
  return (
    <Popover label={t.menu()} trigger={trigger} align="end" open={open} onOpenChange={toggle} data-density="compact">
      <ProjectMenu
        {...{ open, projects, activeProjectId, busy, error }}
        newProjectName={name}
        onNameChange={setName}
        onCreate={() => listAfter(create)}
        onSelect={(id) => listAfter(() => moveTo(id))}
      />
    </Popover>
  );
}
