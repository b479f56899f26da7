import { useEffect, useRef, useState } from 'react';

import { SearchBox } from '@/ui';

/** Delays the search, so that the typed letter is drawn before the cards. */
const AFTER_LETTER_MS = 30;

export function LeadSearch({ keyword, onSearch }: { keyword: string; onSearch: (keyword: string) => void }) {
  /** The typed text until the list has been searched for it, then null. */
  const [typed, setTyped] = useState<string | null>(null);
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(waiting.current), []);

  const change = (text: string) => {
    setTyped(text);
    clearTimeout(waiting.current);
    waiting.current = setTimeout(() => {
      onSearch(text);
      setTyped(null);
    }, AFTER_LETTER_MS);
  };
  return <SearchBox value={typed ?? keyword} onChange={change} placeholder="搜索客户名称、手机号、地区..." />;
}
