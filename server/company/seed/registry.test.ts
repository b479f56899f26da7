import { expect, it } from 'vitest';

import { findCompanies } from '../../shared/companies';
import { startCompany } from '../../testing';
import { customerRows } from './customers';
import { leadRows } from './leads';
import { seedRegistry } from './registry';

it('lets every demo customer and lead be found by its shop sign, ahead of others', async () => {
  const company = await startCompany({ seed: false });
  seedRegistry(company);
  for (const { fields } of [...customerRows(company.time), ...leadRows(company.time)]) {
    const [found] = findCompanies(String(fields.shopSignName));
    expect(found, String(fields.shopSignName)).toMatchObject({ contactPhone: fields.contactPhone });
  }
  await company.stop();
});
