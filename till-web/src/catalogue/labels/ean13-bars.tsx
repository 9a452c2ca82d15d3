import { isValidEan13 } from '@kavru/domain/check-digits';
import { translate } from '../../language/translate.ts';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';

/** The seven modules of each digit in set L. Set R is its negative, and set G is R from the other end. */
const SET_L = '0001101 0011001 0010011 0111101 0100011 0110001 0101111 0111011 0110111 0001011'.split(' ');
/** The first digit has no bars: it chooses the sets of the next six. */
const SETS_BY_FIRST_DIGIT = 'LLLLLL LLGLGG LLGGLG LLGGGL LGLLGG LGGLLG LGGGLL LGLGLG LGLGGL LGGLGL'.split(
  ' ',
);
const QUIET_ZONE = 9;
const WIDTH = 95 + 2 * QUIET_ZONE;

/** The 95 modules of a valid code; "1" is dark. */
export function ean13Modules(code: string): string {
  const [first = 0, ...digits] = [...code].map(Number);
  const sets = `${SETS_BY_FIRST_DIGIT[first]}RRRRRR`;
  const patterns = digits.map((digit, place) => {
    if (sets[place] === 'L') return SET_L[digit];
    const negative = [...SET_L[digit]!].map((module) => (module === '1' ? '0' : '1'));
    return (sets[place] === 'G' ? negative.reverse() : negative).join('');
  });
  return ['101', ...patterns.slice(0, 6), '01010', ...patterns.slice(6), '101'].join('');
}

const isGuard = (module: number) => module < 3 || (module >= 45 && module < 50) || module >= 92;

/** Any other code is written out: bars that no scanner reads would help nobody. */
export function Ean13Barcode({ code, height = 48 }: { code: string; height?: number }) {
  if (!isValidEan13(code)) return <LeftToRight className="text-xs">{code}</LeftToRight>;
  return (
    <svg
      role="img"
      aria-label={translate('Code-barres {code}', { code })}
      viewBox={`0 0 ${WIDTH} ${height + 9}`}
      shapeRendering="crispEdges"
      className="w-full max-w-45 shrink-0"
    >
      <rect width={WIDTH} height={height + 9} fill="white" />
      {[...ean13Modules(code).matchAll(/1+/g)].map(({ index, 0: bar }) => (
        <rect
          key={index}
          x={index + QUIET_ZONE}
          width={bar.length}
          height={height + (isGuard(index) ? 4 : 0)}
          fill="black"
        />
      ))}
      <text
        x={WIDTH / 2}
        y={height + 8.5}
        textAnchor="middle"
        fontFamily="monospace"
        fontSize={8}
        fill="black"
        stroke="white"
        strokeWidth={1.5}
        paintOrder="stroke"
      >
        {code}
      </text>
    </svg>
  );
}
