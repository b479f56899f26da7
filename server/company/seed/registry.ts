import { register } from '../../shared/companies';
import type { Company } from '../base/company';
import type { Fields } from '../base/values';
import { contacts, customerRows } from './customers';
import { leadRows } from './leads';

/** Adds the demo customers and leads to the business registry, with the same facts at every start. */
export function seedRegistry({ time }: Company): void {
  [...customerRows(time), ...leadRows(time)].forEach(({ fields }: { fields: Fields }, n) => {
    register({
      name: String(fields.companyName ?? fields.customerName),
      shopSign: String(fields.shopSignName),
      legalRepresentative: String(fields.legalPerson ?? contacts[n % contacts.length]),
      registeredCapital: `${100 + (n % 9) * 50}万元人民币`,
      registrationDate: `${2008 + (n % 14)}-0${1 + (n % 9)}-${10 + (n % 19)}`,
      registrationStatus: '存续',
      unifiedSocialCreditCode: String(fields.creditCode ?? `91653101MA5DEMO${10 + n}X`),
      registeredAddress: String(fields.address ?? `${fields.region}人民路${n}号`),
      businessScope: `${fields.businessType ?? fields.industryType}相关业务`,
      contactPhone: String(fields.contactPhone),
    });
  });
}
