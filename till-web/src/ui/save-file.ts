/** The browser needs the address for a moment after the click. */
const DOWNLOAD_START_MS = 1000;

/** Hands the user a file that the page itself has made. */
export function saveFile(name: string, type: string, text: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([text], { type }));
  link.download = name;
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(link.href), DOWNLOAD_START_MS);
}
