const LONGER_SIDE_MAX = 1280;
const QUALITIES = [0.8, 0.65, 0.5];
/** A little under what the till takes. */
const BYTES_MAX = 500 * 1024;
const BYTES_PER_BASE64_CHARACTER = 0.75;

/** A photo of a paper receipt as a JPEG that is small enough to keep; `null` when it is no picture or stays too large. */
export async function downscaleReceiptPhoto(file: File): Promise<string | null> {
  // The page may load no "blob:" address, and this way also turns the picture upright.
  const picture = await createImageBitmap(file, { imageOrientation: 'from-image' }).catch(() => null);
  const canvas = document.createElement('canvas');
  const pen = canvas.getContext('2d');
  if (!picture || !pen) return null;

  const factor = Math.min(1, LONGER_SIDE_MAX / Math.max(picture.width, picture.height));
  canvas.width = Math.max(1, Math.round(picture.width * factor));
  canvas.height = Math.max(1, Math.round(picture.height * factor));
  // What is transparent would come out black.
  pen.fillStyle = '#ffffff';
  pen.fillRect(0, 0, canvas.width, canvas.height);
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(picture, 0, 0, canvas.width, canvas.height);
  picture.close();

  for (const quality of QUALITIES) {
    const dataUrl = canvas.toDataURL('image/jpeg', quality);
    if (dataUrl.length * BYTES_PER_BASE64_CHARACTER < BYTES_MAX) return dataUrl;
  }
  return null;
}
