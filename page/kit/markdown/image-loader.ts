export interface ImageLoader {
  /** Shows the file in the image if it has been read. */
  fill(image: HTMLImageElement): void;
  /** Call it once the images stand in the container. */
  watch(): void;
  /** Reads again what the user has seen, and shows what has changed. */
  refresh(): void;
  stop(): void;
}

/** Reads the files named by `data-image-path`, each once, when the user first gets to see them. */
export function createImageLoader(
  container: HTMLElement,
  readImage: (path: string) => Promise<string>,
): ImageLoader {
  /** The data addresses by path; null for a file that can't be read. */
  const addresses = new Map<string, string | null>();
  /** What the text has in place of them. */
  const sources = new Map<string, string>();
  const reading = new Set<string>();
  let watcher: IntersectionObserver | undefined;
  let isWatching = true;

  async function read(path: string) {
    if (reading.has(path)) return;
    reading.add(path);
    const address = await readImage(path).catch((error: unknown) => {
      console.error(`Failed to load image: ${sources.get(path)}`, error);
      return null;
    });
    if (!watcher || addresses.get(path) === address) return;
    addresses.set(path, address);
    for (const image of container.querySelectorAll<HTMLImageElement>('img[data-image-path]')) {
      if (image.dataset.imagePath === path) show(image, path, address);
    }
  }

  function show(image: HTMLImageElement, path: string, address: string | null) {
    image.src = address ?? sources.get(path) ?? '';
    // There is nothing to enlarge.
    if (address === null) {
      image.removeAttribute('data-clickable');
      image.removeAttribute('tabindex');
    }
  }

  return {
    fill(image) {
      const path = image.dataset.imagePath ?? '';
      const address = addresses.get(path);
      if (address !== undefined) return show(image, path, address);
      sources.set(path, image.getAttribute('src') ?? '');
      // The page's own address has no such file.
      image.removeAttribute('src');
      isWatching = false;
    },
    watch() {
      if (isWatching) return;
      isWatching = true;
      watcher ??= new IntersectionObserver((entries, observer) => {
        for (const { isIntersecting, target } of entries) {
          if (!isIntersecting) continue;
          observer.unobserve(target);
          void read((target as HTMLImageElement).dataset.imagePath ?? '');
        }
      });
      for (const image of container.querySelectorAll('img[data-image-path]:not([src])')) {
        watcher.observe(image);
      }
    },
    refresh() {
      for (const path of addresses.keys()) {
        reading.delete(path);
        void read(path);
      }
    },
    stop() {
      watcher?.disconnect();
      watcher = undefined;
    },
  };
}
