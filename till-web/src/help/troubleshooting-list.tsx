import { currentLanguage } from '../language/translate.ts';
import { Card } from '../ui/headers.tsx';
import { HelpLine, keepSignsWithWords } from './help-body.tsx';
import { assembleTroubleshooting, messageOfCode } from './troubleshooting.ts';

export function TroubleshootingList() {
  const language = currentLanguage();
  return assembleTroubleshooting().map(({ id, codes, title, fix }) => (
    <Card key={id} className="mt-3 sm:px-6">
      <section id={`aide-${id}`} aria-labelledby={`aide-${id}-h`} className="scroll-mt-7">
        <h2 id={`aide-${id}-h`} className="font-bold text-lg">
          {title[language]}
        </h2>
        <ul className="my-2 space-y-1 border-line-strong border-s-2 ps-3 text-ink-soft text-sm">
          {codes.map((code) => (
            <li key={code}>
              {keepSignsWithWords(`« ${messageOfCode(code) ?? code} » `)}
              <bdi dir="ltr" className="inline-block text-xs">
                [{code}]
              </bdi>
            </li>
          ))}
        </ul>
        <p className="leading-relaxed">
          <HelpLine text={fix[language]} />
        </p>
      </section>
    </Card>
  ));
}
