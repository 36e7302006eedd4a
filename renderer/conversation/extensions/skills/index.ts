export { SkillCardGrid } from "./skill-card-grid.tsx";
export { SkillDetailScreen } from "./skill-detail.tsx";
export { skillCatalogue } from "./skill-store.ts";
export { SkillsPanel } from "./skills-panel.tsx";
