// This page has no core, but the toolbar's AI tools subscribe to its events as they load.
Object.assign(globalThis, { api: { on: () => () => {} } });
