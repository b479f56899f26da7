import { people } from '../../../server/company/seed/people';
import { backupOf, stageRecords } from '../../records';
import { BROKEN_TEXT, openings, ROUTES, TOURS } from '../../routes';
import { expect, test } from '../fixtures';

test.for(TOURS)(
  '$edition, as $person: every route shows its records',
  async ({ edition, person, has }, { phone, openApp, company }) => {
    const records = await stageRecords(company);
    await openApp({ edition, signedInAs: people[person] });
    if (edition === 'offline') {
      await phone.open('/wifi-sync');
      phone.pickers.willPick(backupOf(company, records));
      await phone.press('导入数据');
      await phone.press(/^智能模式/);
      await phone.confirms('新增');
      await phone.back();
    }

    const failures: string[] = [];
    for (const { name, address, shows = '' } of openings(records, has)) {
      try {
        await phone.open(address);
        await phone.wait(2_000);
        await phone.sees(shows);
        failures.push(...phone.texts().flatMap((text) => (BROKEN_TEXT.test(text) ? `${name}: ${text}` : [])));
        // Without an explicit font, the end of a text may be cut off on phones with a custom system font.
        const nameless = phone
          .views(/./)
          .filter(({ name, props }) => name === 'RCTText' && !props.fontFamily);
        failures.push(...nameless.map(({ text }) => `${name}: no type for ${text}`));
        await phone.back();
      } catch (error) {
        failures.push(`${name}: ${(error as Error).message}`);
        await phone.start();
      }
    }
    expect(failures).toEqual([]);
  },
);

test.for([
  ['offline', 'wangLei'],
  ['network', 'wangLei'],
  ['network', 'admin'],
] as const)(
  '%s, as %s: every route opens without parameters',
  async ([edition, person], { phone, openApp }) => {
    const failures: string[] = [];
    const screens = new Set<string>();
    const isAtList = () => phone.texts().includes('客户列表');
    // The sign-in screens change the edition.
    const isInEdition = () => phone.entries.get('app_mode') === edition;
    async function begin() {
      await openApp({ edition, signedInAs: people[person] });
      await phone.until(isAtList);
    }

    await begin();
    for (const route of ROUTES) {
      try {
        await phone.open(route);
        await phone.wait(2_000);
        screens.add(phone.texts().join());
        if (isInEdition()) await phone.back();
        if (isInEdition() && isAtList()) continue;
      } catch (error) {
        failures.push(`${route}: ${(error as Error).message}`);
      }
      await begin();
    }
    expect(failures).toEqual([]);
    // Many routes redirect to the same screen. If links didn't reach the router, all would show one screen.
    expect(screens.size, 'different screens').toBeGreaterThan(ROUTES.length / 4);
  },
);
