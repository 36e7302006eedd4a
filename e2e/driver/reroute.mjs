/**
 * Loaded into the program ahead of its own code. The scripted model's hosts get a public address, and connections to
 * them arrive at the model, so every check that the program makes runs as it does for a real provider.
 */
import dns from "node:dns/promises";
import { syncBuiltinESMExports } from "node:module";
import tls from "node:tls";

const { port, hosts } = JSON.parse(process.env.SCRIPTED_MODEL ?? "");
const PUBLIC = { address: "93.184.216.34", family: 4 };
const { lookup } = dns;
const { connect } = tls;

dns.lookup = async (host, options) => {
  if (!hosts.includes(host)) return lookup(host, options);
  return options?.all ? [PUBLIC] : PUBLIC;
};

tls.connect = (options, ...rest) =>
  connect(
    hosts.includes(options.host) ? { ...options, servername: options.host, host: "127.0.0.1", port } : options,
    ...rest,
  );

syncBuiltinESMExports();
