export interface ImageLoader {
  /** Shows the file in the image, now or as soon as it has been read. */
  fill(image: HTMLImageElement): void;
  settled(): Promise<void>;
  stop(): void;
}

/** Reads the files named by `data-image-path`, each once. */
export function createImageLoader(
  container: HTMLElement,
  readImage: (path: string) => Promise<string>,
): ImageLoader {
  /** The data addresses by path; null for a file that can't be read. */
  const addresses = new Map<string, string | null>();
  const reading = new Map<string, Promise<void>>();
  let isStopped = false;

  async function read(path: string, source: string) {
    const address = await readImage(path).catch((error: unknown) => {
      console.error(`Failed to load image: ${source}`, error);
      return null;
    });
    reading.delete(path);
    if (isStopped) return;
    addresses.set(path, address);
    for (const image of container.querySelectorAll<HTMLImageElement>('img[data-image-path]')) {
      if (image.dataset.imagePath === path) image.src = address ?? source;
    }
  }

  return {
    fill(image) {
      const path = image.dataset.imagePath ?? '';
      const address = addresses.get(path);
      if (address) image.src = address;
      if (address !== undefined) return;
      const source = image.getAttribute('src') ?? '';
      // The page's own address has no such file.
      image.removeAttribute('src');
      if (!reading.has(path)) reading.set(path, read(path, source));
    },
    settled: async () => {
      await Promise.all(reading.values());
    },
    stop() {
      isStopped = true;
    },
  };
}
