import { findCompanies } from '../../shared/companies';
import type { SeenRequest } from '../../shared/wire';
import type { OutsideAnswer, OutsideService } from '../index';
import { KEYS } from './keys.mjs';

const AIQICHA_TOKEN = 'stand-in-aiqicha-token';

const found = ({ keyword = '', pageSize = '10' }: SeenRequest['query']) =>
  findCompanies(keyword, Number(pageSize));

function aiqichaToken({ body }: SeenRequest): OutsideAnswer {
  const form = new URLSearchParams(typeof body === 'string' ? body : '');
  if (form.get('grant_type') !== 'client_credentials')
    return { status: 400, json: { error: 'unsupported_grant_type' } };
  if (form.get('client_id') !== KEYS.aiqichaId || form.get('client_secret') !== KEYS.aiqichaSecret) {
    return {
      status: 401,
      json: { error: 'invalid_client', error_description: 'Client authentication failed' },
    };
  }
  return { json: { access_token: AIQICHA_TOKEN, expires_in: 86_400 } };
}

function aiqichaSearch({ headers, query }: SeenRequest): OutsideAnswer {
  if (headers.authorization !== `Bearer ${AIQICHA_TOKEN}`)
    return { status: 401, json: { error: 'invalid_token' } };
  const result = found(query).map((company) => ({
    name: company.name,
    legalPersonName: company.legalRepresentative,
    regCapital: parseFloat(company.registeredCapital),
    establishTime: company.registrationDate,
    regStatus: company.registrationStatus,
    creditCode: company.unifiedSocialCreditCode,
    regAddress: company.registeredAddress,
  }));
  return { json: { status: 0, data: { total: result.length, result } } };
}

function qichacha({ query }: SeenRequest): OutsideAnswer {
  if (query.key !== KEYS.qichacha) {
    return { status: 401, json: { Status: '101', Message: '当前的KEY无效或者还未生效中', Result: null } };
  }
  const Result = found(query).map((company) => ({
    Name: company.name,
    OperName: company.legalRepresentative,
    RegistCapi: company.registeredCapital,
    StartDate: company.registrationDate,
    Status: company.registrationStatus,
    CreditCode: company.unifiedSocialCreditCode,
    Address: company.registeredAddress,
    Scope: company.businessScope,
    Tel: company.contactPhone,
  }));
  if (Result.length === 0) return { json: { Status: '201', Message: '查询无结果', Result: null } };
  return { json: { Status: '200', Message: '查询成功', Result } };
}

function custom({ headers, query }: SeenRequest): OutsideAnswer {
  if (headers.authorization !== `Bearer ${KEYS.custom}`)
    return { status: 401, json: { error: 'unauthorized' } };
  return { json: { data: { list: found(query) } } };
}

const endpoints: Record<string, OutsideService> = {
  'POST /services/open/token/2.0': aiqichaToken,
  'GET /services/open/ic/searchV3/2.0': aiqichaSearch,
  'GET /ECIV4/Search': qichacha,
  'GET /custom-registry/search': custom,
};

/** Simulates the business registries that the offline edition can query. */
export const registries: OutsideService = (request) =>
  endpoints[`${request.method} ${request.path}`]?.(request);
