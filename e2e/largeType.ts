import type { Page } from '@playwright/test';

/** Maximum factor by which the app's texts follow the phone's font size. */
const LARGEST = 1.3;

/**
 * Enlarges all texts that follow the phone's font size, and returns those that are then cut off or outside of
 * the screen: labels of buttons, chips, tools and numbers, and selected dates and times. Text entered by users
 * may be cut off.
 */
export const findCutOffTexts = (page: Page, scale = LARGEST): Promise<string[]> =>
  page.evaluate((times) => {
    type Fiber = { tag: number; return: Fiber | null; memoizedProps: Record<string, unknown> | null };
    const HOST = 5;
    const PRESSABLE =
      '[role=button],[role=link],[role=tab],[role=radio],[role=checkbox],[role=switch],[tabindex="0"]';
    const FIGURE = /^[¥\d][\d.,%:-]*$/;

    /** Reads this from the props of the React components, since the page itself doesn't contain it. */
    const follows = (element: Element): boolean => {
      const key = Object.keys(element).find((name) => name.startsWith('__reactFiber$'));
      let fiber = key ? (element as unknown as Record<string, Fiber>)[key]!.return : null;
      for (; fiber && fiber.tag !== HOST; fiber = fiber.return) {
        const { maxFontSizeMultiplier: most, allowFontScaling } = fiber.memoizedProps ?? {};
        if (most !== undefined || allowFontScaling !== undefined)
          return most !== 1 && allowFontScaling !== false;
      }
      return false;
    };
    const isSeen = (element: Element) =>
      element.checkVisibility({ opacityProperty: true, visibilityProperty: true });
    const texts = [...document.querySelectorAll<HTMLElement>('div,span,a,input,textarea')].filter(
      (element) => follows(element) && isSeen(element),
    );

    const sizes = texts.map((text) => {
      const { fontSize, lineHeight } = getComputedStyle(text);
      return { fontSize: parseFloat(fontSize), lineHeight: parseFloat(lineHeight) };
    });
    const before = texts.map((text) => text.getAttribute('style'));
    texts.forEach((text, index) => {
      const { fontSize, lineHeight } = sizes[index]!;
      text.style.fontSize = `${fontSize * times}px`;
      if (lineHeight) text.style.lineHeight = `${lineHeight * times}px`;
    });

    const written = texts.filter((text) => text.textContent);
    const among = (box: Element) => written.filter((text) => box.contains(text));
    /** Returns whether the text is the only one in a button, or its name next to a count or hint. */
    const isPressed = (text: HTMLElement) => {
      const pressed = text.closest(PRESSABLE);
      const words = pressed ? among(pressed).length : 0;
      return words === 1 || (words === 2 && pressed?.getAttribute('aria-label') === text.textContent);
    };
    const isFigureLabel = (text: HTMLElement) => {
      const tile = text.parentElement?.parentElement;
      const others = tile ? among(tile).filter((other) => other !== text) : [];
      const size = (other: Element) => parseFloat(getComputedStyle(other).fontSize);
      return (
        others.length > 0 &&
        others.length < 3 &&
        others.some((other) => FIGURE.test(other.textContent) && size(other) > size(text))
      );
    };
    const scrollsSideways = (element: Element | null): boolean =>
      element !== null &&
      ((/auto|scroll/.test(getComputedStyle(element).overflowX) &&
        element.scrollWidth > element.clientWidth) ||
        scrollsSideways(element.parentElement));

    const found = written
      .filter((text) => isPressed(text) || isFigureLabel(text))
      .flatMap((text) => {
        const { left, right } = text.getBoundingClientRect();
        const isCut = text.scrollWidth > text.clientWidth + 1 || text.scrollHeight > text.clientHeight + 4;
        const isOutside = (left < -1 || right > innerWidth + 1) && !scrollsSideways(text.parentElement);
        return isCut || isOutside ? [`${isCut ? 'cut' : 'outside'}: ${text.textContent}`] : [];
      });

    texts.forEach((text, index) => {
      if (before[index] === null) text.removeAttribute('style');
      else text.setAttribute('style', before[index]!);
    });
    return [...new Set(found)];
  }, scale);
