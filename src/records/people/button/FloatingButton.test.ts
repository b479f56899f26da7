import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { storedEntries } from '@/platform/keyValue/index.node';

import { clamp, FloatingButton, homePlace, type Point, snapPlace } from './FloatingButton';

const AREA = { width: 412, height: 800 };
const HOME = { x: 348, y: 668 };

it('places the button inside the page, whatever its size', () => {
  expect(homePlace({ right: 12, bottom: 80 }, AREA)).toEqual(HOME);
  expect(clamp({ x: 999, y: -5 }, AREA)).toEqual({ x: 352, y: 8 });
  expect(clamp({ x: 50, y: 50 }, { width: 40, height: 40 })).toEqual({ x: 8, y: 8 });
  expect([179, 180].map((x) => snapPlace({ x, y: 100 }, AREA).x)).toEqual([8, 352]);
});

describe('the floating button', () => {
  let place: Point;
  let arrive: () => void;
  let button: FloatingButton;
  let stop: () => void;

  async function appear(page = 'customer') {
    button = new FloatingButton(
      page,
      { right: 12, bottom: 80 },
      {
        put: (next) => (place = next),
        glide(next, onArrival) {
          place = next;
          arrive = onArrival;
        },
        hold: () => place,
      },
    );
    stop = button.start();
    await button.fit(AREA);
  }
  const stored = (page = 'customer') => {
    const text = storedEntries.get(`floating_filter_btn_pos_v2:${page}`);
    return text && JSON.parse(text);
  };
  const touch = (way: Point, isReleased = true) => {
    button.touchStart({ x: 500, y: 500 });
    button.touchMove({ x: 500 + way.x, y: 500 + way.y });
    button.touchEnd(isReleased);
  };
  const settled = () => vi.advanceTimersByTimeAsync(10);

  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => {
    stop();
    vi.useRealTimers();
  });

  it('starts in its corner and shrinks when unused', async () => {
    const appearing = appear();
    await settled();
    await appearing;
    expect(place).toEqual(HOME);
    await vi.advanceTimersByTimeAsync(3_400);
    expect(button.current().isSmall).toBe(false);
    await vi.advanceTimersByTimeAsync(200);
    expect(button.current().isSmall).toBe(true);
    expect(stored()).toEqual({ ...HOME, collapsed: true });

    // The first tap only restores the small button.
    touch({ x: 3, y: 1 });
    expect(button.current()).toMatchObject({ isSmall: false, isOpen: false });
    touch({ x: 0, y: 0 });
    expect(button.current().isOpen).toBe(true);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(button.current().isSmall).toBe(false);
    button.setOpen(false);
    await vi.advanceTimersByTimeAsync(3_600);
    expect(button.current().isSmall).toBe(true);
  });

  it('snaps to the nearer side when dragged and stays there', async () => {
    void appear('stats');
    await settled();
    touch({ x: -3, y: -2 });
    expect(place).toEqual({ x: 352, y: 666 });
    touch({ x: -300, y: -700 }, false);
    expect(place).toEqual({ x: 8, y: 8 });
    expect(button.current()).toMatchObject({ isOpen: false, isOnLeft: true });
    arrive();
    await settled();
    stop();
    void appear('stats');
    await settled();
    expect(place).toEqual({ x: 8, y: 8 });
    expect(stored()).toBeUndefined();
  });

  it("stays inside a shrinking page and doesn't move while the page is hidden", async () => {
    void appear();
    await settled();
    await button.fit({ width: 0, height: 0 });
    expect(place).toEqual(HOME);
    touch({ x: -300, y: 0 });
    await button.fit({ width: 300, height: 400 });
    expect(place).toEqual({ x: 8, y: 340 });
  });

  it('sticks to the page corner until it is dragged', async () => {
    storedEntries.set('floating_filter_btn_pos_v2:customer', JSON.stringify({ ...HOME, y: HOME.y - 56 }));
    void appear();
    await settled();
    expect(place).toEqual(HOME);
    await button.fit({ width: 300, height: 400 });
    await button.fit(AREA);
    expect(place).toEqual(HOME);
  });

  it.each(['{', '{"x":"12","y":3,"collapsed":true}', '{"collapsed":true}'])(
    'ignores the invalid stored position %s',
    async (text) => {
      storedEntries.set('floating_filter_btn_pos_v2:customer', text);
      void appear();
      await settled();
      expect(place).toEqual(HOME);
      expect(button.current().isSmall).toBe(false);
    },
  );
});
