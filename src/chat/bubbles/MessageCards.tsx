import './messageCards.css';

/** A quoted message, as replies carry it and the reply bar shows it. */
export function QuoteBlock({ sender, summary, onOpen }: { sender: string; summary: string; onOpen?: () => void }) {
  const content = (
    <>
      {sender && <span className="vq-quote__name vq-cut">{sender}</span>}
      <span className="vq-cut2">{summary}</span>
    </>
  );
  if (!onOpen) {
    return (
      <span className="vq-quote" data-vq-role="quote-block">
        {content}
      </span>
    );
  }
  return (
    <button
      type="button"
      className="vq-quote"
      data-vq-role="quote-block"
      onClick={(event) => {
        event.stopPropagation();
        onOpen();
      }}
    >
      {content}
    </button>
  );
}
