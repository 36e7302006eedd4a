/** The web server: HTTPS, the checks of requests, all routes, the page's files and the socket. */
export { createApp } from "./app.ts";
export { obtainCertificate } from "./certificate.ts";
export { readEarlierPorts, rememberPorts } from "./earlier-ports.ts";
export { createListener } from "./listener.ts";
export { createSocketServer, serveSocket } from "./socket.ts";
