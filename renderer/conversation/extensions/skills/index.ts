export { SkillCardGrid } from "./skill-card-grid.tsx";
export { skillCatalogue } from "./skill-catalogue.ts";
export { SkillDetailScreen } from "./skill-detail.tsx";
export { SkillsPanel } from "./skills-panel.tsx";
