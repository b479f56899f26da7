import { findCompanies } from '../../shared/companies';
import { textOf } from '../base/values';
import type { Family } from '../http/family';
import { badInput } from '../http/refusal';
import { Answer, signedIn } from '../http/routes';

export const companySearch: Family = {
  routes: [
    signedIn.post('/api/v1/company-search/search', ({ body }) => {
      const query = textOf(body.query);
      if (!query) throw badInput('请输入企业名称');
      const candidates = findCompanies(query).map(({ lng: _lng, lat: _lat, ...facts }) => ({
        ...facts,
        dataSource: '演示工商库',
      }));
      return new Answer(null, { source: 'demo', candidates });
    }),
  ],
};
