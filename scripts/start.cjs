// What `npm start` runs. An old Node stumbles over the rest of the start before that can say anything.
require("./fitting-node.cjs");
require("./load-start.cjs");
