#pragma once

#include <deque>
#include <functional>
#include <mutex>

#include "mapengine/stores/engine/dataset.h"
#include "mapengine/stores/engine/store_thread.h"

/// Runs a query on its store's thread, which keeps asking while the store cannot be reached, and walks the
/// rows that have come so far.
class StoreCursor : public IVisitor
{
    class Results;

public:
    /// What the last search by place has read: maps are often drawn anew while nothing has changed. Belongs
    /// to the store's thread.
    struct Kept
    {
        DatasetQuery query;
        QString state;
        std::shared_ptr<const Results> results;
    };
    struct Request
    {
        DatasetQuery query;
        std::shared_ptr<const CFeature> shape; ///< only rows that lie to it as asked
        SearchTypeConstants relation{};
        std::shared_ptr<Kept> kept; ///< without it nothing is kept
    };

    /// A cursor that copies waits as long as it takes, and keeps no row that it has passed: it can't go back.
    StoreCursor(std::shared_ptr<StoreThread> thread, std::shared_ptr<IDataset> dataset, Request request,
                bool copies = false);
    ~StoreCursor() override;

    bool IsReady() const override;
    const CFeature* GetNext() override;
    bool FetchNext() override;
    QString GetError() const override;
    void Rewind() override { next = 0; }
    const CFeature* GetCur() override { return current() ? current()->feature.get() : nullptr; }
    int GetFeatureId() const override { return current() ? current()->id : -1; }
    const CGeoFeildList& GetFeildList() const override;
    QVariant GetFeildValue(int index) const override;

private:
    bool hasMore() const;
    void waitPatiently(std::unique_lock<std::mutex>& lock, const std::function<bool()>& ready) const;
    bool step();
    const FoundRow* current() const { return next == 0 || next > rows.size() ? nullptr : rows[next - 1]; }

    std::shared_ptr<StoreThread> thread;
    std::shared_ptr<Results> results;
    StoreThread::Handle task;
    bool copies;
    std::vector<const FoundRow*> rows;
    std::deque<std::vector<FoundRow>> taken; ///< the rows themselves, of a copy
    size_t next = 0;
};
