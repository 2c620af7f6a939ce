type Limits = [from: number, to: number];

// Those below belong to the system: the program could not listen there.
export const ownPort: Limits = [1024, 65535];
// Where another program listens
export const anyPort: Limits = [1, 65535];
