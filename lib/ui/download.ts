/** Hands a generated file to the browser's downloads. Its address is released once the download has begun. */
export function downloadFile(name: string, content: Blob | string | Uint8Array<ArrayBuffer>, type = 'application/octet-stream') {
  const address = URL.createObjectURL(content instanceof Blob ? content : new Blob([content], { type }));
  const link = document.createElement('a');
  link.href = address;
  link.download = name;
  link.hidden = true;
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(address), 2000);
}

/** Lets the author pick files through the page; null when nothing was chosen. */
export function pickFiles(accept: string, multiple = false): Promise<File[] | null> {
  return new Promise(resolve => {
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = accept;
    input.multiple = multiple;
    input.addEventListener('change', () => resolve(input.files?.length ? [...input.files] : null));
    input.addEventListener('cancel', () => resolve(null));
    input.click();
  });
}
