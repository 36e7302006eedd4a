/** Projects group the conversations of several presentations. Choosing one moves this presentation's there. */
import { useState } from "react";
import type { ChatProject } from "../../../../pptx-runtime/contract/index.ts";
import { errorMessage } from "../../../../shared/index.ts";
import {
  askName,
  Button,
  type Command,
  confirm,
  defineMessages,
  Icon,
  IconButton,
  Menu,
  Popover,
  TextInput,
} from "../../../ui-kit/index.ts";
import { projects as store } from "../../editor/index.ts";
import { useAi } from "../store.ts";
import styles from "./panel.module.css";
import { showTimeline } from "./project-timeline.tsx";

const t = defineMessages({
  menu: ["AI 对话项目", "AI conversation projects"],
  projects: ["项目", "Projects"],
  standard: ["默认项目", "Default Project"],
  file: ["1 个文件", "1 file"],
  files: ["{count} 个文件", "{count} files"],
  name: ["新项目名称", "New project name"],
  placeholder: ["新项目", "New project"],
  add: ["添加", "Add"],
  more: ["管理“{name}”", "Manage “{name}”"],
  timeline: ["查看最近对话…", "Recent Messages…"],
  rename: ["重命名…", "Rename…"],
  renameTitle: ["重命名项目", "Rename project"],
  nameLabel: ["项目名称", "Project name"],
  delete: ["删除…", "Delete…"],
  deleteTitle: ["删除项目“{name}”？", "Delete the project “{name}”?"],
  deleteMessage: [
    "其中的文稿会移到默认项目，文稿和对话都不会删除。",
    "Its presentations move to the default project. Neither they nor their chats are deleted.",
  ],
  deleteConfirm: ["删除", "Delete"],
});

const MAX_NAME_LENGTH = 120;

const nameOf = ({ isDefault, name }: ChatProject) => (isDefault ? t.standard() : name);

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
  /** The commands of a project's own menu. */
  readonly commandsFor: (project: ChatProject) => readonly Command<unknown>[];
}

function ProjectMenu(props: ProjectMenuProps) {
  const {
    open,
    projects,
    activeProjectId,
    busy,
    newProjectName,
    error,
    onNameChange,
    onCreate,
    onSelect,
    commandsFor,
  } = props;
  if (!open) return null;
  return (
    <div className={styles.menu}>
      <h3>{t.projects()}</h3>
      <div className={styles.choices}>
        {projects.map((project) => {
          const { id, fileCount: count } = project;
          const name = nameOf(project);
          return (
            <div key={id} className={styles.row}>
              <button
                type="button"
                className={styles.choice}
                aria-current={id === activeProjectId}
                disabled={busy || id === activeProjectId}
                onClick={() => onSelect(id)}
              >
                <Icon name={id === activeProjectId ? "check" : "folder"} />
                <span className={styles.clipped}>{name}</span>
                <span className={styles.note}>{count === 1 ? t.file() : t.files({ count })}</span>
              </button>
              <Menu
                trigger={<IconButton icon="more" size="sm" label={t.more({ name })} disabled={busy} />}
                align="end"
                items={commandsFor(project)}
              />
            </div>
          );
        })}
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
          maxLength={MAX_NAME_LENGTH}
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
  async function rename({ id, name: initial }: ChatProject) {
    const question = { title: t.renameTitle(), label: t.nameLabel(), initial, maxLength: MAX_NAME_LENGTH };
    const chosen = await askName(question);
    if (chosen && chosen !== initial) await store.renameProject({ id, name: chosen });
  }
  async function remove({ id, name: title }: ChatProject) {
    const question = { title: t.deleteTitle({ name: title }), message: t.deleteMessage() };
    if (!(await confirm({ ...question, confirmLabel: t.deleteConfirm(), danger: true }))) return;
    await store.deleteProject({ id });
    useAi.setState({ chat: await store.resolveChat() });
  }
  async function create() {
    await moveTo((await store.createProject({ name: name.trim() })).id);
    setName("");
  }
  /** The commands of a project's own menu. Their dialogs replace the list, which comes back with the changes. */
  function commandsFor(project: ChatProject): readonly Command<unknown>[] {
    const command = (id: string, label: () => string, work: (project: ChatProject) => Promise<void>) => ({
      id: `ai.projects.${id}`,
      label,
      async run() {
        setOpen(false);
        await listAfter(() => work(project));
        setOpen(true);
      },
    });
    const reading = command("timeline", t.timeline, ({ id }) => showTimeline(id, nameOf(project)));
    return project.isDefault
      ? [reading]
      : [reading, command("rename", t.rename, rename), { ...command("delete", t.delete, remove), danger: true }];
  }
  function toggle(isOpen: boolean) {
    setOpen(isOpen);
    if (isOpen) void listAfter();
  }

  const trigger = <IconButton icon="folder" size="sm" label={t.projects()} />;
  return (
    <Popover label={t.menu()} trigger={trigger} align="end" open={open} onOpenChange={toggle} data-density="compact">
      <ProjectMenu
        {...{ open, projects, activeProjectId, busy, error, commandsFor }}
        newProjectName={name}
        onNameChange={setName}
        onCreate={() => listAfter(create)}
        onSelect={(id) => listAfter(() => moveTo(id))}
      />
    </Popover>
  );
}
