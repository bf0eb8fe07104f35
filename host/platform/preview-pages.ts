import type {
  PreviewViewEvent,
  PreviewViewPlace,
  PreviewViewState,
  PreviewViewStep,
} from '#bridge/preview-view.ts';
import type { PreviewPage } from './preview-page.ts';

/** The `z-index` among the elements of the window's page. */
const LEVEL = 30;

/**
 * The pages of one view. A page opened by another one, for example to sign in, covers it until it
 * closes; only the last one is shown.
 */
export class PreviewPages {
  private pages: PreviewPage[] = [];
  private placement: PreviewViewPlace | null = null;
  private opening: Promise<void> | null = null;
  /** The last address asked for or shown. */
  url = '';

  constructor(
    private readonly onChanged: (event: PreviewViewEvent, state: PreviewViewState) => void,
  ) {}

  get last(): PreviewPage | undefined {
    return this.pages.at(-1);
  }

  find(targetId: string | undefined): PreviewPage | undefined {
    return this.pages.find((page) => page.targetId === targetId);
  }

  /** There may be no page until this resolves. */
  async open(openPage: () => Promise<void>): Promise<void> {
    if (this.last) return;
    this.opening ??= openPage().finally(() => {
      this.opening = null;
    });
    await this.opening;
  }

  async add(page: PreviewPage): Promise<void> {
    this.last?.place(null);
    this.pages.push(page);
    await page.start((event) => this.report(page, event));
    this.showLast();
  }

  remove(targetId: string): void {
    const gone = this.find(targetId);
    if (!gone) return;
    gone.place(null);
    this.pages = this.pages.filter((page) => page !== gone);
    this.showLast();
  }

  place(place: PreviewViewPlace | null): void {
    this.placement = place;
    this.last?.place(place && { ...place, level: LEVEL });
  }

  async go(step: PreviewViewStep): Promise<void> {
    const { last } = this;
    const hasMoved = await last?.go(step);
    if (step === 'back' && !hasMoved && this.pages.length > 1) last?.close();
  }

  close(): void {
    for (const page of this.pages) page.close();
    this.pages = [];
  }

  private showLast(): void {
    this.place(this.placement);
    if (this.last) this.report(this.last, 'navigated');
  }

  private report(page: PreviewPage, event: PreviewViewEvent): void {
    if (page !== this.last) return;
    page.readState().then(
      (state) => {
        // Every page starts blank, which isn't worth reporting.
        if (!state.url && !state.isLoading) return;
        this.url = state.url || this.url;
        const canGoBack = state.canGoBack || this.pages.length > 1;
        this.onChanged(event, { ...state, canGoBack });
      },
      // The page was closed in the meantime.
      () => {},
    );
  }
}
