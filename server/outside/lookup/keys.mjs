/** The only keys that the stand-ins of the company lookup accept. They open nothing else. */
export const KEYS = {
  llm: 'stand-in-llm',
  bing: 'stand-in-bing',
  serpapi: 'stand-in-serpapi',
  aiqichaId: 'stand-in-aiqicha',
  aiqichaSecret: 'stand-in-aiqicha-secret',
  qichacha: 'stand-in-qichacha',
  custom: 'stand-in-custom',
};
