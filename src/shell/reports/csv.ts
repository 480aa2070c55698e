/**
 * Writes rows of cells as a table for spreadsheets. What a cell says is text: a sign with which a formula would begin gets an
 * apostrophe before it, also behind what some spreadsheets take for the end of a cell.
 */
export function csvOf(rows: readonly (readonly unknown[])[], delimiter: string): string {
  const write = (cell: unknown) => {
    const text = String(cell ?? "").replace(/(^|[,;\t\r\n])(?=[=+\-@])/g, "$1'");
    return text.includes(delimiter) || /["\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
  };
  return rows.map((row) => row.map(write).join(delimiter)).join("\r\n");
}
