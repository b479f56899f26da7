import { expect, it } from 'vitest';
import { createBackHandlers } from './backHandlers';

it("asks the top layer's newest handler first, and stops once the press is handled", () => {
  const handlers = createBackHandlers();
  const asked: string[] = [];
  const handler =
    (name: string, takes = false) =>
    () => {
      asked.push(name);
      return takes;
    };
  handlers.add(handler('form', true));
  handlers.add(handler('sheet'), 'sheet');
  const closeDialog = handlers.add(handler('dialog', true), 'dialog');
  handlers.add(handler('selection'));

  expect(handlers.press()).toBe(true);
  closeDialog();
  expect(handlers.press()).toBe(true);
  expect(asked).toEqual(['dialog', 'sheet', 'selection', 'form']);
});
