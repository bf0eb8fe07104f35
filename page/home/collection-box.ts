import { PAGE_HEADER_CLASS } from '#page/kit/components/collection-toolbar.tsx';

/** For what scrolls below a page's header. */
export const COLLECTION_BOX_CLASS = `${PAGE_HEADER_CLASS} flex flex-col gap-6 py-6`;
