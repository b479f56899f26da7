import { readdirSync } from 'node:fs';

import ts from 'typescript';
import { expect, it } from 'vitest';

const folder = import.meta.dirname;
const files = readdirSync(folder, { recursive: true, encoding: 'utf8' });

const variants = files.flatMap((variant) => {
  const [, module] = /^(.+)\.(?:web|node)\.tsx?$/.exec(variant) ?? [];
  const phone = module && files.find((file) => file === `${module}.ts` || file === `${module}.tsx`);
  return phone ? [{ variant, phone }] : [];
});

const { options } = ts.parseJsonConfigFileContent(
  ts.readConfigFile('tsconfig.json', ts.sys.readFile).config,
  ts.sys,
  process.cwd(),
);
const program = ts.createProgram(
  variants.flatMap(({ variant, phone }) => [`${folder}/${variant}`, `${folder}/${phone}`]),
  options,
);
const checker = program.getTypeChecker();

/** Returns the types of the values that a module exports, including those of other modules. */
function exportsOf(file: string): Map<string, ts.Type> {
  const module = checker.getSymbolAtLocation(program.getSourceFile(`${folder}/${file}`)!)!;
  const exports = checker.getExportsOfModule(module).map((symbol) => {
    const value = symbol.flags & ts.SymbolFlags.Alias ? checker.getAliasedSymbol(symbol) : symbol;
    return { name: symbol.name, value };
  });
  return new Map(
    exports
      .filter(({ value }) => value.flags & ts.SymbolFlags.Value)
      .map(({ name, value }) => [name, checker.getBaseTypeOfLiteralType(checker.getTypeOfSymbol(value))]),
  );
}

/** Screens need in the browser, and tests in Node.js, everything that a module offers on the phone. */
it.each(variants)('$variant exports everything that $phone does', ({ variant, phone }) => {
  const offered = exportsOf(variant);
  const differing = [...exportsOf(phone)].filter(([name, type]) => {
    const other = offered.get(name);
    // Components may differ in type: the compiler checks them where they are used.
    const isComponent = /^[A-Z]/.test(name);
    return !other || (!isComponent && !checker.isTypeAssignableTo(other, type));
  });
  expect(differing.map(([name]) => name)).toEqual([]);
});
