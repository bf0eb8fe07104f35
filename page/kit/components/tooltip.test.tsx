// @vitest-environment jsdom
import type { ComponentProps } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { showComponents } from '#page/testing/components.ts';
import { TooltipProvider, TooltipSimple } from './tooltip.tsx';

/**
 * Replaced before each test; repeated calls of show within a test go through the same one.
 */
let shown: ReturnType<typeof showComponents>;
beforeEach(() => {
  // Only the timeout functions are faked: tests step through the delays by hand, while other
  // clocks such as Date run on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  shown = showComponents();
});
afterEach(() => void vi.useRealTimers());

type Settings = Partial<ComponentProps<typeof TooltipSimple>>;

/**
 * Makes one tooltip for each settings object, with its index as the button's label. The settings
 * come after the default content and can replace it.
 */
async function show(...tooltips: Settings[]) {
  await shown.render(
    <TooltipProvider>
      {tooltips.map((settings, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they keep their places.
        <TooltipSimple key={index} content={`Tip ${index}`} {...settings}>
          <button type="button">{index}</button>
        </TooltipSimple>
      ))}
    </TooltipProvider>,
  );
}

const trigger = (index = 0) => document.querySelectorAll('button')[index] as HTMLButtonElement;
/**
 * Looked up anew on each call, because the bubble exists only while a tooltip is open; null means
 * closed.
 */
const bubble = () => document.querySelector('[data-radix-popper-content-wrapper] > *');
const pass = (ms: number) => shown.run(() => vi.advanceTimersByTime(ms));

/**
 * The pointer type matters, as Radix ignores touch moves on a tooltip's trigger. relatedTarget
 * names the element being entered, from which React works out that the pointer left the old one.
 */
const point = (event: string, target: Element, relatedTarget?: Element) =>
  shown.run(() =>
    target.dispatchEvent(
      new PointerEvent(event, { bubbles: true, pointerType: 'mouse', relatedTarget }),
    ),
  );

// The third row shows that an explicit delay beats the variant's: 500 ms instead of 1000. Only the
// instant variant goes without the animation class.
test.each([
  [{}, 300, true],
  [{ variant: 'delayed' }, 1000, true],
  [{ variant: 'delayed', delayDuration: 500 }, 500, true],
  [{ variant: 'instant' }, 0, false],
] as [Settings, number, boolean][])('%j opens after %i ms', async (settings, delay, animates) => {
  await show(settings);
  await point('pointermove', trigger());
  // For 300 ms, nothing may show after 299, and one more opens the tooltip. A delay of 0 has no
  // earlier moment to check.
  if (delay) {
    await pass(delay - 1);
    expect(bubble()).toBeNull();
  }
  await pass(1);
  expect(bubble()?.textContent).toContain('Tip 0');
  expect(bubble()?.classList.contains('kit-tooltip')).toBe(animates);
});

test('works without a provider, too', async () => {
  await shown.render(
    <TooltipSimple content="Alone">
      <button type="button">0</button>
    </TooltipSimple>,
  );
  // TooltipSimple wraps itself in a provider here, so the usual 300 ms still apply.
  await point('pointermove', trigger());
  await pass(299);
  expect(bubble()).toBeNull();
  await pass(1);
  expect(bubble()?.textContent).toContain('Alone');
});

test('closes at once when it is disabled, and stays closed when it is enabled again', async () => {
  await show({});
  await point('pointermove', trigger());
  await pass(300);
  expect(bubble()).not.toBeNull();
  await show({ enabled: false });
  expect(bubble()).toBeNull();
  // The trigger was never left, so a tooltip that had only been hidden would show again here; the
  // open state itself must have been reset.
  await show({});
  expect(bubble()).toBeNull();
});

test('a disabled tooltip opens nothing and lets the next one take its time', async () => {
  await show({ enabled: false }, {});
  await point('pointermove', trigger(0));
  await pass(1000);
  expect(bubble()).toBeNull();
  // Had the disabled tooltip counted as open, the second would now open without delay; finding
  // nothing after 299 ms rules that out.
  await point('pointerout', trigger(0), trigger(1));
  await point('pointermove', trigger(1));
  await pass(299);
  expect(bubble()).toBeNull();
  await pass(1);
  expect(bubble()?.textContent).toContain('Tip 1');
});

test('keeps the state of a trigger that opens something else as well', async () => {
  await shown.render(
    <TooltipSimple content="Menu">
      <button type="button" data-state="open" onPointerMove={vi.fn()}>
        0
      </button>
    </TooltipSimple>,
  );
  await point('pointermove', trigger());
  // Waits until the tooltip is open, because Radix then gives its trigger a data-state of its own,
  // which must not replace the button's.
  await pass(300);
  expect(trigger().dataset.state).toBe('open');
});
