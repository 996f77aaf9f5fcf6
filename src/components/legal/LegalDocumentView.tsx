/*
 * Draws sections that are already chosen and translated: an optional date line, then for each
 * section its heading and its paragraphs or lists. It keeps no state and looks nothing up, so
 * order and wording are settled by the caller. The React keys are taken from the texts themselves,
 * which puts limits on what a section may hold.
 */
import './legalDocument.css';
import type { LegalBlock, LegalSection } from './legalText';

interface LegalDocumentViewProps {
  sections: LegalSection[];
  updatedLabel?: string;
}

/**
 * A plain string becomes a paragraph. In a list the line is its own key, so two equal lines in one
 * list would collide.
 */
function Block({ block }: { block: LegalBlock }) {
  if (typeof block === 'string') return <p>{block}</p>;
  const List = block.ordered ? 'ol' : 'ul';
  return (
    <List>
      {block.list.map((line) => (
        <li key={line}>{line}</li>
      ))}
    </List>
  );
}

/**
 * Headings must differ within a document, and only one section may go without, since a missing
 * heading becomes the key ''. Within a section, paragraphs must differ too, and there is room for
 * one list, as its key is the fixed word 'list'.
 */
export function LegalDocumentView({ sections, updatedLabel }: LegalDocumentViewProps) {
  return (
    <article className="vq-legal">
      {updatedLabel && <p className="vq-legal__updated">{updatedLabel}</p>}
      {sections.map(({ heading = '', blocks }) => (
        <section key={heading}>
          {heading && <h2>{heading}</h2>}
          {blocks.map((block) => (
            <Block key={typeof block === 'string' ? block : 'list'} block={block} />
          ))}
        </section>
      ))}
    </article>
  );
}
