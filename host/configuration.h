#pragma once

// What a modeller hands to each of its topological operators. Ours have no versions to tell apart and keep
// no journal, so these objects only travel.

#include "host/sketch_interfaces.h"

/// Given up with `Release`.
class QEBSoftwareConfiguration : public QEBBaseUnknown {};

class QEBVRXJournalList {
public:
    explicit QEBVRXJournalList(QEBSoftwareConfiguration *configuration) : _configuration(configuration) {}
    virtual ~QEBVRXJournalList() = default;

private:
    QEBBaseUnknown_var _configuration;
};

/// Owns neither the configuration nor the journal.
class QEBTopData {
public:
    explicit QEBTopData(QEBSoftwareConfiguration *configuration, QEBVRXJournalList *journal = nullptr)
        : _configuration(configuration), _journal(journal) {}
    virtual ~QEBTopData() = default;

    QEBSoftwareConfiguration *GetSoftwareConfiguration() const { return _configuration; }
    QEBVRXJournalList *GetJournal() const { return _journal; }

    /// A draft is made without what only judges the result.
    void SetDraft(bool draft) { _draft = draft; }
    bool IsDraft() const { return _draft; }

private:
    QEBSoftwareConfiguration *_configuration;
    QEBVRXJournalList *_journal;
    bool _draft = false;
};
