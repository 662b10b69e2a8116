import { type ApiEvents, apiEventNames, apiMethods, channelName, DROPPED_FILE } from '@shared/api';

const api: Record<string, unknown> = {};

for (const [group, methods] of Object.entries(apiMethods)) {
  api[group] = Object.fromEntries(
    methods.map((method) => {
      const channel = channelName(group, method);
      return [method, (...args: unknown[]) => bridgeHost.invoke(channel, args)];
    }),
  );
}

api.on = (event: keyof ApiEvents, listener: (payload: unknown) => void) => {
  if (!apiEventNames.includes(event)) throw new Error(`Unknown event: ${event}`);
  return bridgeHost.on(event, listener);
};

api.filePath = async (file: File) => {
  const path = await bridgeHost.pathForFile(file);
  if (path) bridgeHost.send(DROPPED_FILE, [path]);
  return path;
};

bridgeHost.expose('api', api);
