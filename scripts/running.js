/** Whether a process of that number runs on this machine; others' processes can be seen, but not be signalled. @param {unknown} id */
export function isRunning(id) {
  const number = Number(id);
  if (!Number.isInteger(number) || number <= 0) return false;
  try {
    return process.kill(number, 0);
  } catch (error) {
    return /** @type {NodeJS.ErrnoException} */ (error).code === "EPERM";
  }
}
