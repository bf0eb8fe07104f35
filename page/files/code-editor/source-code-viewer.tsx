/*
 * Mounts a read-only Monaco editor in a div and keeps it in step with the props through separate
 * layout effects. The first creates the editor without a model and the second gives it one for the
 * path, so they must stay in this order. A new text for the same path goes into the existing
 * model, which keeps the reader's place.
 */
import { useLayoutEffect, useRef } from 'react';
import { READONLY_CODE_CLASS } from '#page/foundation/keyboard/fields-and-surfaces.ts';
import type { SourceCodeViewerProps } from '#page/kit/markdown/index.ts';
import { codeLanguageForPath } from './code-language.ts';
import { codeViewerThemeId, READONLY_CODE_VIEWER_OPTIONS } from './code-presentation.ts';
import { editor, languages } from './monaco.ts';

export default function SourceCodeViewer({
  value,
  path,
  appearance,
  ariaLabel = path,
}: SourceCodeViewerProps) {
  const container = useRef<HTMLDivElement>(null);
  const view = useRef<editor.IStandaloneCodeEditor>(null);

  useLayoutEffect(() => {
    if (!container.current) return;
    const created = editor.create(container.current, {
      ...READONLY_CODE_VIEWER_OPTIONS,
      model: null,
    });
    view.current = created;
    return () => created.dispose();
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed text keeps its place below.
  useLayoutEffect(() => {
    const language = codeLanguageForPath(path, languages.getLanguages());
    const model = editor.createModel(value, language);
    view.current?.setModel(model);
    return () => model.dispose();
  }, [path]);
  useLayoutEffect(() => {
    // After a mount or a change of path, the model made above already holds this text, so nothing
    // is written twice.
    const model = view.current?.getModel();
    if (!view.current || !model || model.getValue() === value) return;
    const place = view.current.saveViewState();
    model.setValue(value);
    view.current.restoreViewState(place);
  }, [value]);
  // Monaco has one theme for all its editors on the page, so this call reaches further than this
  // viewer.
  useLayoutEffect(() => editor.setTheme(codeViewerThemeId(appearance)), [appearance]);
  useLayoutEffect(() => view.current?.updateOptions({ ariaLabel }), [ariaLabel]);

  return <div ref={container} dir="ltr" className={`${READONLY_CODE_CLASS} size-full`} />;
}
