export { TaskPanel, TaskPanelButton } from "./task-panel.tsx";
