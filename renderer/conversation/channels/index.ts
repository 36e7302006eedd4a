/** Messaging platforms through which people can talk to their agents, in editions that offer them. */
export { ChannelsPage } from "./channels-page.tsx";
