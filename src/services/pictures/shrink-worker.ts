const longestSide = 800;

/** Answers each picture with a small JPEG of it, or with the reason why there is none. */
addEventListener('message', ({ data }: MessageEvent<Blob>) => {
  shrink(data).then((small) => postMessage(small), (error: unknown) => postMessage(String(error)));
});

async function shrink(picture: Blob): Promise<Blob> {
  const decoded = await createImageBitmap(picture);
  const scale = Math.min(1, longestSide / decoded.width, longestSide / decoded.height);
  const width = Math.round(decoded.width * scale);
  const height = Math.round(decoded.height * scale);
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d')!;
  // JPEG knows no transparency: what shines through is white, as on paper.
  context.fillStyle = '#fff';
  context.fillRect(0, 0, width, height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(decoded, 0, 0, width, height);
  return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.85 });
}
