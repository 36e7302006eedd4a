/** Messaging platforms from which people talk with their agents, in editions whose policy offers them. */
export { ChannelsPage } from "./channels-page.tsx";
