import { useEffect, useRef, useState } from 'react';

import { SearchBox } from '@/ui';

/** The letter is drawn first, and the cards after it. */
const AFTER_LETTER_MS = 30;

export function LeadSearch({ keyword, onSearch }: { keyword: string; onSearch: (keyword: string) => void }) {
  /** As long as the list has not followed. */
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
