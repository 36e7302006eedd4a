/**
 * Loaded into the program before its own code. The hosts of the scripted model get public addresses, and connections to
 * them are redirected to the model. So all checks of the program run as with a real provider.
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
