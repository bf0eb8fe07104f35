/** As wide as the toolbar of a wide collection. */
export const collectionBoxClass = 'mx-auto flex w-full max-w-[1100px] flex-col gap-6 px-8 py-6';
