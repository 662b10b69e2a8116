/** What an operation changes comes back as a new state, and the core notes what fails. */
export function send(operation: Promise<unknown>): void {
  operation.catch(() => {});
}
