type Reply<T> = { result: T } | { error: string };

/** Sends one request to a worker that runs `answerCalls`. The next must wait for its answer. */
export function callWorker<T>(worker: Worker, request: unknown, transfer: Transferable[] = []): Promise<T> {
  return new Promise((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<Reply<T>>) =>
      'error' in data ? reject(new Error(data.error)) : resolve(data.result);
    worker.onerror = ({ message }) => reject(new Error(message || 'The encoder could not be started'));
    worker.postMessage(request, transfer);
  });
}

/** `moved` names the buffers of a result that are transferred instead of copied. */
export function answerCalls<Request, Result>(
  answer: (request: Request) => Result | Promise<Result>,
  moved: (result: Result) => Transferable[] = () => [],
): void {
  self.onmessage = async ({ data }: MessageEvent<Request>) => {
    try {
      const result = await answer(data);
      self.postMessage({ result }, { transfer: moved(result) });
    } catch (error) {
      self.postMessage({ error: error instanceof Error ? error.message : String(error) });
    }
  };
}
