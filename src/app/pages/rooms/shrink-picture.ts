/** Bytes. A smaller file is sent as it is. */
const LIMIT = 1_000_000;
/** Pixels of the longer side. */
const SIDE = 499;

/** A photo that the cloud takes, upright as it was taken. Fails for a file that is no picture. */
export async function shrinkPicture(file: File): Promise<Blob> {
  const picture = await createImageBitmap(file);
  try {
    return file.size < LIMIT ? file : await drawSmall(picture, file.type);
  } finally {
    picture.close();
  }
}

function drawSmall(picture: ImageBitmap, type: string): Promise<Blob> {
  const longer = Math.max(picture.width, picture.height);
  const scaled = (side: number) => Math.max(1, Math.trunc((side * SIDE) / longer));
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = [scaled(picture.width), scaled(picture.height)];
  const pen = canvas.getContext('2d')!;
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return new Promise((resolve, reject) => canvas.toBlob(small => (small ? resolve(small) : reject(new Error('The picture could not be drawn'))), type, 1));
}
